// Greek and Russian letters that look like Latin ones. In an English text, each could stand for a bit of another text.

const TWINS = {
  letters: 'АВЕЅІЈКМНОРСТУХаеѕіјһорсухԁԛԝΑΒΕΖΗΙΚΜΝΟΡΤΥΧοαγικνρτυχ',
  latin: 'ABESIJKMHOPCTYXaesijhopcyxdqwABEZHIKMNOPTYXoayikvptux',
};
/** As in "hν" and "ργ" */
const IN_FORMULAS = /[αγικνρτυχ]/;
const LONGEST_IN_FORMULAS = 3;

const MIXED = /(?<!\p{L})(?=\p{L}*\p{sc=Latin})\p{L}*[\p{sc=Greek}\p{sc=Cyrillic}]\p{L}*/gu;

/** A text in which no word mixes alphabets where nobody can see it. */
export const withoutLookAlikes = (text: string): string =>
  text.replace(MIXED, (word) =>
    [...word]
      .map((letter) =>
        word.length <= LONGEST_IN_FORMULAS && IN_FORMULAS.test(letter)
          ? letter
          : (TWINS.latin[TWINS.letters.indexOf(letter)] ?? letter),
      )
      .join(''),
  );
