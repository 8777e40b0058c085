// What people are called for short. Whoever else's name begins with such a word isn't meant: "Paul" isn't Paula, and "Sam" not
// Samsung.

import { wordSet } from '../../foundation/text/text.ts';

/** Each name is cut where its short form ends. */
const SHORT_FORMS = wordSet(
  `abi|gail adri|an adri|ana ale|jandra ale|jandro ale|ssandra ale|ssandro alex|ander alex|andra alex|andre alf|red barb|ara basti|an
  bea|te bea|trice bea|trix bea|triz bec|ky ben|edict ben|edikt ben|jamin ben|ny bern|ard bern|hard cam|eron cat|herine cath|erine cath|y
  chris|tian chris|tina chris|tine chris|toph chris|tophe chris|topher cris|tiano cris|tina dan|iel dan|ny dani|el dani|ela dani|ele dani|elle
  deb|bie deb|orah deb|ra den|nis dom|inic dom|inik don|ald doug|las edu|ardo eli|jah eli|sabeth eli|zabeth fab|ian fabi|an fede|rica fede|rico
  fer|nanda fer|nando flo|rence flo|rian fran|ces fran|cesca fran|cisca fran|cisco fred|die fred|eric fred|erick fred|erik gab|riel gab|riela
  greg|or greg|ory gus|tav gus|tavo isa|bel isa|bela isa|bella isa|belle jas|mine jeff|rey jen|nifer jen|ny jenn|ifer jenn|y jess|ica jon|athan
  josh|ua juli|a juli|an juli|ana juli|ane kat|arina kat|harina kat|herine kat|hrin kat|ie kath|arina kath|erine kath|rin ken|neth ken|ny
  kim|berley kim|berly kris|tian kris|tin kris|tina lau|ra leo|nard leo|nardo leo|pold lou|is lou|ise magda|lena manu|el manu|ela marg|aret
  mat|eo mat|thew matt|eo matt|hew matt|hias max|imilian max|imiliano max|ine max|well meg|an meg|han mel|anie mel|issa mitch|ell moni|ca moni|ka
  nat|alia nat|alie nat|asha nat|han nic|holas nic|olas nic|ole nico|las nik|las niko|las oli|ver pam|ela pat|rice pat|ricia pat|rick pat|rizia
  pen|elope pen|ny pete|r phil|ip phil|ipp phil|ippe phil|lip raf|ael rafa|el ray|mond reb|ecca ric|ardo rich|ard rick|y rob|bie rob|ert
  rob|erto rod|ney rod|rigo ron|ald ron|nie rox|ana rox|anne russ|ell sam|antha sam|my sam|uel seb|astian sebas|tian sof|ia soph|ia soph|ie
  stef|an stef|ania stef|anie steph|an steph|anie steph|en steve|n stu|art sus|an sus|anne suz|anne tam|ara tam|sin tati|ana ted|dy tere|sa
  theo|dor theo|dore thom|as tim|my tim|othy tobi|as tom|as tom|aso tom|my val|entina val|erie vale|ntina vale|ria vero|nica vero|nika
  vic|ky vic|tor vic|toria vin|cent vince|nt viv|ian will|iam wolf|gang yas|min zach|ary zack|ary`,
);

/**
 * Both names have to come in lower case, as the list is written, and the short one goes first. The
 * rest of the name is joined to it by a bar and looked up: "sam" and "samantha" give "sam|antha",
 * which is listed, while "samsung" gives "sam|sung", which isn't. A name isn't short for itself,
 * since nothing would follow the bar. Without the check of the beginning, any three letters before
 * "antha" would pass for "sam". Only forms that begin the full name can be entered here, and each
 * cut needs its own entry: "ale" fits "alejandra" but not "alexander", which is listed under
 * "alex".
 */
export const isShortFor = (short: string, name: string): boolean =>
  name.startsWith(short) && SHORT_FORMS.has(`${short}|${name.slice(short.length)}`);
