import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { ReadingPlace } from '../../client/live/chat-state.ts';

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
  const left = useRef<{ scrollTop: number; scrollHeight: number }>(null);
  /** A new message of which at least the first line is to be seen. */
  const arrived = useRef<Element | undefined>(undefined);
  const [isAway, setIsAway] = useState(place.current !== null);
  const [seenId, setSeenId] = useState(place.current?.seenId ?? newestId);
  if (!isAway && seenId !== newestId) setSeenId(newestId);

  const leave = (scroller: HTMLElement, seen = seenId) => {
    const { scrollTop, scrollHeight, clientHeight } = scroller;
    const toEnd = scrollHeight - clientHeight - scrollTop;
    left.current = { scrollTop, scrollHeight };
    // What stands before a new message may still be rising.
    const row = arrived.current ?? rowInView(scroller);
    place.current =
      toEnd < 2 || !row ? null : { rowId: row.id, offset: offsetOf(row, scroller), seenId: seen };
    setIsAway(toEnd > clientHeight);
  };

  const goToNewest = (scroller: HTMLElement) => {
    const toEnd = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
    const toFirstLine = arrived.current ? offsetOf(arrived.current, scroller) - GAP_PX : toEnd;
    scrollBy(scroller, Math.min(toEnd, toFirstLine));
  };

  /** After every scroll and every change of height. */
  const stay = () => {
    const scroller = list.current;
    if (!scroller) return;
    const before = left.current ?? scroller;
    const scrolled = scroller.scrollTop - before.scrollTop;
    if (scrolled !== 0) arrived.current = undefined;
    if (place.current) {
      const row = document.getElementById(place.current.rowId);
      if (row) scrollBy(scroller, offsetOf(row, scroller) - place.current.offset + scrolled);
    } else {
      // What came in since the last frame takes nobody away from the end.
      const height = Math.min(scroller.scrollHeight, before.scrollHeight);
      const isAtEnd = height - scroller.clientHeight - scroller.scrollTop < 2;
      if (isAtEnd) goToNewest(scroller);
    }
    leave(scroller);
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
    const { scrollTop = 0, scrollHeight = Number.POSITIVE_INFINITY } = left.current ?? {};
    if (place.current && scrollHeight - scroller.clientHeight - scrollTop >= NEAR_PX) return;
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

  return {
    /** More than a page from the end. */
    isAway,
    /** Whether something came that the owner hasn't seen. */
    hasNews: seenId !== newestId,
    onScroll: stay,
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
