/*
 * Completes an "@" name in a text field that it doesn't own. Every change of the selection reads
 * the text before the cursor anew, and the unfinished name found there decides which names are
 * offered. Keys move through the offer or take a name from it, which is then inserted into the
 * field. The focus stays in the field throughout, so ARIA attributes set on it tell assistive
 * technology which option is current.
 */
import { type RefObject, useEffect, useEffectEvent, useId, useState } from 'react';
import { Avatar } from '../../avatar/avatar.tsx';
import { isComposing } from '../../kit/device/keyboard.ts';
import { Icon } from '../../kit/icon.tsx';
import type { Member } from './members.ts';
import './mention-menu.css';

/** What a text says that speaks to all members. */
const EVERYONE = 'everyone';

interface MentionMenuProps {
  field: RefObject<HTMLTextAreaElement | null>;
  members: Member[];
}

/**
 * Offers the names that fit while the owner types one after an "@". It listens to the field itself, before anyone else
 * does, so the field needs to know nothing of it.
 */
export function MentionMenu({ field, members }: MentionMenuProps) {
  const listId = useId();
  const [typed, setTyped] = useState<TypedName | null>(null);
  const [chosen, setChosen] = useState(0);
  const names = [...members.map(({ label }) => label), EVERYONE];
  const fitting = typed ? names.filter((name) => beginsWith(name, typed.letters)) : [];
  const isWhole = fitting.length === 1 && fitting[0]?.length === typed?.letters.length;
  const offered = isWhole ? [] : fitting;

  function choose(name: string): void {
    if (!field.current || !typed) return;
    field.current.setSelectionRange(typed.start, typed.end);
    // Old as it is, nothing else leaves the owner a way to undo it.
    document.execCommand('insertText', false, `@${name} `);
  }

  const look = useEffectEvent(() => {
    const next = field.current && typedName(field.current);
    // Start and letters together fix the end as well. Stopping here when both are unchanged keeps
    // the choice made with the arrows; otherwise it goes back to the first name.
    if (next?.start === typed?.start && next?.letters === typed?.letters) return;
    setTyped(next);
    setChosen(0);
  });
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const choice = offered[chosen];
    // With nothing on offer, or while an input method is composing, the key is left to the field.
    if (!choice || isComposing(event)) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    // Adding the length keeps the sum from going below zero: with three names, up from the first
    // gives (0 - 1 + 3) % 3 = 2, the last.
    if (step) setChosen((chosen + step + offered.length) % offered.length);
    else if (event.key === 'Enter' || event.key === 'Tab') choose(choice);
    else if (event.key === 'Escape') setTyped(null);
    else return;
    // Reached just for keys that the menu has used, so an Enter that picks a name neither breaks
    // the line nor travels on to handlers further up.
    event.preventDefault();
    event.stopPropagation();
  });
  useEffect(() => {
    // Held on to, so that the cleanup takes the listeners off the same element they were put on.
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
  const chosenId = offered.length > 0 ? optionId(chosen) : null;
  useEffect(() => {
    if (!chosenId) return;
    const described = field.current;
    described?.setAttribute('aria-controls', listId);
    described?.setAttribute('aria-activedescendant', chosenId);
    return () => {
      described?.removeAttribute('aria-controls');
      described?.removeAttribute('aria-activedescendant');
    };
  }, [field, listId, chosenId]);

  if (!chosenId) return null;
  return (
    <div id={listId} className="mention-menu" role="listbox" aria-label="Who you ask">
      {offered.map((name, place) => (
        <button
          key={name}
          id={optionId(place)}
          type="button"
          role="option"
          tabIndex={-1}
          aria-selected={place === chosen}
          // The field keeps the focus, and a phone its keyboard.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => choose(name)}
        >
          <Face of={members.find(({ label }) => label === name)} />
          {name}
        </button>
      ))}
    </div>
  );
}

/**
 * "everyone" has no member behind it and gets the icon instead of a face.
 */
function Face({ of: member }: { of: Member | undefined }) {
  return member ? <Avatar look={member.vorl.look} size={30} title="" still /> : <Icon name="people" />;
}

/** A name of which the owner has typed the beginning, at the cursor. */
interface TypedName {
  /** At the "@". */
  start: number;
  /**
   * At the cursor.
   */
  end: number;
  /**
   * Without the "@", and empty right after it, when every name fits.
   */
  letters: string;
}

function typedName(field: HTMLTextAreaElement): TypedName | null {
  const { value, selectionStart, selectionEnd } = field;
  // A selected range or a field without focus gives null, which is how leaving the field closes
  // the menu.
  if (selectionStart !== selectionEnd || document.activeElement !== field) return null;
  const name = /(?<![\p{L}\p{N}_.])@([^@\n]*)$/u.exec(value.slice(0, selectionEnd));
  return name && { start: name.index, end: selectionEnd, letters: name[1] as string };
}

const beginsWith = (name: string, letters: string) => name.toLowerCase().startsWith(letters.toLowerCase());
