import { type ChangeEvent, type SyntheticEvent, useRef, useState } from 'react';
import { spansWithin } from '../../../core/foundation/text/pasted.ts';
import { areLinesAtOnce, type Draft, edited, isAsTyped } from './draft.ts';

type Field = HTMLTextAreaElement | HTMLInputElement;

const PASTES = /^insertFrom(?:Paste|Drop|Yank)/;

/** A draft with the field in which the owner writes it. A phone's keyboard may paste a line without telling. */
export function useDraft(begin: () => Draft) {
  const [draft, setDraft] = useState(begin);
  /** What they copied here from their own words is still theirs. */
  const own = useRef('');
  /** An undo brings back what was pasted before. */
  const others = useRef<string[]>([]);

  function noteCopy({ currentTarget }: SyntheticEvent<Field>): void {
    const { value, selectionStart, selectionEnd } = currentTarget;
    const [from, to] = [selectionStart ?? 0, selectionEnd ?? 0];
    if (spansWithin(draft.pasted, from, to).length === 0) own.current = value.slice(from, to);
  }

  function onChange({ target, nativeEvent }: ChangeEvent<Field>): void {
    const { inputType = '' } = nativeEvent as InputEvent;
    const isPasted = (added: string, replaced: string): boolean => {
      if (isAsTyped(added)) return false;
      if (inputType.startsWith('history'))
        return others.current.some((text) => text.includes(added) || added.includes(text));
      const isTold = PASTES.test(inputType) || areLinesAtOnce(added, replaced);
      if (!isTold || own.current.includes(added)) return false;
      others.current.push(added);
      return true;
    };
    setDraft((before) => edited(before, target.value, isPasted));
  }

  const field = { value: draft.text, onChange, onCopy: noteCopy, onCut: noteCopy, onDragStart: noteCopy };
  return { draft, setDraft, field };
}
