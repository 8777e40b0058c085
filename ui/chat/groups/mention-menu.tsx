import { type RefObject, useEffect, useEffectEvent, useId, useState } from 'react';
import type { Vorl } from '../../../core/foundation/records.ts';
import { Icon } from '../../shell/kit/icon.tsx';
import { isComposing } from '../../shell/kit/keyboard.ts';
import { Avatar } from '../../village/avatar/avatar.tsx';
import './mention-menu.css';

export interface Mentionable {
  /** As it is written after the "@". */
  name: string;
  /** Null for all of them. */
  vorl: Vorl | null;
}

interface MentionMenuProps {
  field: RefObject<HTMLTextAreaElement | null>;
  mentionables: Mentionable[];
}

/**
 * Offers the names that fit while the owner types one after an "@". It listens to the field itself, before anyone else
 * does, so the field needs to know nothing of it.
 */
export function MentionMenu({ field, mentionables }: MentionMenuProps) {
  const listId = useId();
  const [typed, setTyped] = useState<TypedName | null>(null);
  const [chosen, setChosen] = useState(0);
  const fitting = typed ? mentionables.filter(({ name }) => beginsWith(name, typed.letters)) : [];
  const isWhole = fitting.length === 1 && fitting[0]?.name.length === typed?.letters.length;
  const offered = isWhole ? [] : fitting;

  function choose({ name }: Mentionable): void {
    if (!field.current || !typed) return;
    field.current.setSelectionRange(typed.start, typed.end);
    // Old as it is, nothing else leaves the owner a way to undo it.
    document.execCommand('insertText', false, `@${name} `);
  }

  const look = useEffectEvent(() => {
    const next = field.current && typedName(field.current);
    if (next?.start === typed?.start && next?.letters === typed?.letters) return;
    setTyped(next);
    setChosen(0);
  });
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const choice = offered[chosen];
    if (!choice || isComposing(event)) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (step) setChosen((chosen + step + offered.length) % offered.length);
    else if (event.key === 'Enter' || event.key === 'Tab') choose(choice);
    else if (event.key === 'Escape') setTyped(null);
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
  useEffect(() => {
    const listening = field.current;
    listening?.addEventListener('keydown', onKey);
    listening?.addEventListener('blur', look);
    document.addEventListener('selectionchange', look);
    return () => {
      listening?.removeEventListener('keydown', onKey);
      listening?.removeEventListener('blur', look);
      document.removeEventListener('selectionchange', look);
    };
  }, [field]);

  const optionId = (place: number) => `${listId}${place}`;
  const isOpen = offered.length > 0;
  useEffect(() => {
    if (!isOpen) return;
    const described = field.current;
    described?.setAttribute('aria-controls', listId);
    described?.setAttribute('aria-activedescendant', `${listId}${chosen}`);
    return () => {
      described?.removeAttribute('aria-controls');
      described?.removeAttribute('aria-activedescendant');
    };
  }, [field, isOpen, listId, chosen]);

  if (!isOpen) return null;
  return (
    <div id={listId} className="mention-menu" role="listbox" aria-label="Who you ask">
      {offered.map((mentionable, place) => (
        <button
          key={mentionable.name}
          id={optionId(place)}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={place === chosen}
          // The field keeps the focus, and a phone its keyboard.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => choose(mentionable)}
        >
          {mentionable.vorl ? (
            <Avatar look={mentionable.vorl.look} size={30} title="" still />
          ) : (
            <Icon name="people" />
          )}
          {mentionable.name}
        </button>
      ))}
    </div>
  );
}

/** A name of which the owner has typed the beginning, at the cursor. */
interface TypedName {
  /** At the "@". */
  start: number;
  end: number;
  letters: string;
}

function typedName(field: HTMLTextAreaElement): TypedName | null {
  const { value, selectionStart, selectionEnd } = field;
  if (selectionStart !== selectionEnd || document.activeElement !== field) return null;
  const name = /(?<![\p{L}\p{N}_.])@([^@\n]*)$/u.exec(value.slice(0, selectionEnd));
  return name && { start: name.index, end: selectionEnd, letters: name[1] as string };
}

const beginsWith = (name: string, letters: string) => name.toLowerCase().startsWith(letters.toLowerCase());
