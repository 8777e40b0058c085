import { type ChangeEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { spansWithin } from '../../../core/foundation/text/pasted.ts';
import { areLinesAtOnce, type Draft, edited, isAsTyped } from './draft.ts';

type Field = HTMLTextAreaElement | HTMLInputElement;

const PASTES = /^insertFrom(?:Paste|Drop|Yank)/;

/** More than a browser can undo. */
const DRAFTS_KEPT = 1000;

/** A draft with the field in which the owner writes it. A phone's keyboard may paste a line without telling. */
export function useDraft(begin: () => Draft) {
  const [draft, setDraft] = useState(begin);
  /** What they copied here from their own words is still theirs. */
  const own = useRef('');
  /** An undo brings one of them back, with what was pasted in it. */
  const earlier = useRef<Draft[]>([]);
  useEffect(() => {
    if (earlier.current.push(draft) > DRAFTS_KEPT) earlier.current.shift();
  }, [draft]);

  function noteCopy({ currentTarget }: SyntheticEvent<Field>): void {
    const { value, selectionStart, selectionEnd } = currentTarget;
    const [from, to] = [selectionStart ?? 0, selectionEnd ?? 0];
    if (spansWithin(draft.pasted, from, to).length === 0) own.current = value.slice(from, to);
  }

  function onChange({ target, nativeEvent }: ChangeEvent<Field>): void {
    const { inputType = '' } = nativeEvent as InputEvent;
    const isUndo = inputType.startsWith('history');
    const known = isUndo && earlier.current.findLast(({ text }) => text === target.value);
    const isPasted = (added: string, replaced: string): boolean =>
      !isAsTyped(added) &&
      (isUndo ||
        ((PASTES.test(inputType) || areLinesAtOnce(added, replaced)) && !own.current.includes(added)));
    setDraft((before) => known || edited(before, target.value, isPasted));
  }

  const field = { value: draft.text, onChange, onCopy: noteCopy, onCut: noteCopy, onDragStart: noteCopy };
  return { draft, setDraft, field };
}
