import { type MouseEvent, type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { ReadingPlace } from '../../client/live/chat-state.ts';
import { endOf } from './glide.ts';

/** So close to the end, the owner wants to see what comes next. */
const NEAR_PX = 80;
/** What stays free above the first line of a long message. */
const GAP_PX = 8;

interface Reading {
  /** Null at the end. It outlives the list, which opens there again. */
  place: RefObject<ReadingPlace | null>;
  newestId: string | undefined;
}

/**
 * Opens a list at its end and stays there while it grows, but goes no further than to the first line of what is new.
 * Anywhere else the text in view stays where it is, whatever comes in, goes or changes its height around it.
 */
export function useReadingPlace(list: RefObject<HTMLElement | null>, { place, newestId }: Reading) {
  /** The list as it was left, by its owner or by this. Null until then: Firefox may open it where another one was. */
  const left = useRef<{ scrollTop: number; end: number; clientHeight: number }>(null);
  /** A new message of which at least the first line is to be seen. */
  const arrived = useRef<Element | undefined>(undefined);
  const [isAway, setIsAway] = useState(place.current !== null);
  const [seenId, setSeenId] = useState(place.current?.seenId ?? newestId);
  if (!isAway && seenId !== newestId) setSeenId(newestId);

  const leave = (scroller: HTMLElement, seen = seenId, held = rowAndOffset(scroller)) => {
    const { scrollTop, clientHeight } = scroller;
    const end = endOf(scroller);
    const toEnd = end - scrollTop;
    left.current = { scrollTop, end, clientHeight };
    place.current = toEnd < 2 || !held ? null : { ...held, seenId: seen };
    setIsAway(toEnd > clientHeight);
  };

  const rowAndOffset = (scroller: HTMLElement) => {
    // What stands before a new message may still be rising.
    const row = arrived.current ?? rowInView(scroller);
    return row && { rowId: row.id, offset: offsetOf(row, scroller) };
  };

  const goToNewest = (scroller: HTMLElement) => {
    const toEnd = endOf(scroller) - scroller.scrollTop;
    const toFirstLine = arrived.current ? offsetOf(arrived.current, scroller) - GAP_PX : toEnd;
    scrollBy(scroller, Math.min(toEnd, toFirstLine));
  };

  /** After every scroll and every change of height. */
  const stay = () => {
    const scroller = list.current;
    if (!scroller) return;
    const { scrollTop, clientHeight } = scroller;
    const before = left.current ?? { scrollTop, end: endOf(scroller), clientHeight };
    const scrolled = scrollTop - before.scrollTop;
    if (scrolled !== 0) arrived.current = undefined;
    const row = place.current && document.getElementById(place.current.rowId);
    if (place.current) {
      if (row) scrollBy(scroller, offsetOf(row, scroller) - place.current.offset + scrolled);
    } else {
      // What came in since the last frame takes nobody away from the end, and neither does a list that became higher.
      const end = Math.min(endOf(scroller), before.end - Math.max(0, clientHeight - before.clientHeight));
      const isAtEnd = end - scrollTop < 2;
      if (isAtEnd) goToNewest(scroller);
    }
    // Taken anew after each small change, the place would drift.
    const held = (scrolled === 0 && row && place.current) || undefined;
    leave(scroller, seenId, held);
  };
  const changed = useEffectEvent(stay);

  useLayoutEffect(() => {
    const scroller = list.current;
    if (!scroller) return;
    const observer = new ResizeObserver(() => changed());
    for (const part of [scroller, ...scroller.children]) observer.observe(part);
    return () => observer.disconnect();
  }, [list]);

  const takeNewest = useEffectEvent((scroller: HTMLElement) => {
    // Who just sent something is at the end already, whatever was left before.
    const { end = Number.POSITIVE_INFINITY } = left.current ?? {};
    if (place.current && end - scroller.scrollTop >= NEAR_PX) return;
    const row = [...scroller.querySelectorAll<HTMLElement>('.message-row')].at(-1);
    arrived.current = row?.dataset.by === 'vorl' ? row : undefined;
    setSeenId(newestId);
    goToNewest(scroller);
    leave(scroller, newestId);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about what is new
  useLayoutEffect(() => {
    if (list.current) takeNewest(list.current);
  }, [newestId]);

  /** What the owner opens in a message grows downwards, also at the end of the list. */
  const onPress = ({ target }: MouseEvent) => {
    const row = (target as Element).closest('.message-row');
    if (!list.current || !row) return;
    place.current = { rowId: row.id, offset: offsetOf(row, list.current), seenId };
    requestAnimationFrame(() => requestAnimationFrame(stay));
  };

  return {
    /** More than a page from the end. */
    isAway,
    /** Whether something came that the owner hasn't seen. */
    hasNews: seenId !== newestId,
    onScroll: stay,
    onPress,
  };
}

/** Leaves a list alone that stands right: a finger's swing would end there. */
function scrollBy(scroller: Element, pixels: number): void {
  if (Math.abs(pixels) >= 1) scroller.scrollTop += pixels;
}

/** How far below the list's top edge it stands, or will once the list has glided there. */
function offsetOf(part: Element, scroller: Element): number {
  const content = scroller.firstElementChild ?? scroller;
  return part.getBoundingClientRect().top - content.getBoundingClientRect().top - scroller.scrollTop;
}

/** The first message that begins in view or, where none does, the one that fills it. */
function rowInView(scroller: HTMLElement): Element | undefined {
  const isInView = (part: Element) => {
    const offset = offsetOf(part, scroller);
    return offset < scroller.clientHeight && offset + part.clientHeight > 0;
  };
  // Asking for the place of a row has the browser lay out its whole block.
  const blocks = [...scroller.querySelectorAll('.message-block')].filter(isInView);
  const rows = blocks.flatMap((block) => [...block.children]).filter(isInView);
  return rows.find((row) => offsetOf(row, scroller) >= 0) ?? rows[0];
}
