import { useEffect, useRef, useState } from 'react';
import { toast } from '../../../kit/actions/toast.tsx';

/** Only one plays at a time. */
let playing: HTMLAudioElement | null = null;

export const pauseVoiceNotes = (): void => playing?.pause();

/** Plays a recording, of which nothing is loaded until then. `seconds` holds until it tells its own length. */
export function usePlayer(source: string, seconds: number) {
  const player = useRef<HTMLAudioElement>(null);
  const [isPlaying, setIsPlaying] = useState(false);
  const [position, setPosition] = useState(0);
  const [length, setLength] = useState(seconds);
  useEffect(() => () => player.current?.pause(), []);

  function open(): HTMLAudioElement {
    const audio = new Audio(source);
    audio.currentTime = position;
    audio.onplay = audio.onpause = () => setIsPlaying(!audio.paused);
    audio.ontimeupdate = () => setPosition(audio.currentTime);
    audio.ondurationchange = () => Number.isFinite(audio.duration) && setLength(audio.duration || seconds);
    audio.onended = () => seek(0);
    audio.onerror = fail;
    return audio;
  }

  /** The next press loads it anew. */
  function fail(): void {
    player.current?.pause();
    player.current = null;
    setIsPlaying(false);
    toast("Couldn't play that recording.");
  }

  function toggle(): void {
    if (isPlaying) return void player.current?.pause();
    pauseVoiceNotes();
    player.current ??= open();
    playing = player.current;
    // Being paused before it could begin is no failure.
    playing.play().catch((error) => error.name === 'AbortError' || fail());
  }

  function seek(wanted: number): void {
    const to = Math.max(0, Math.min(length, wanted));
    if (player.current) player.current.currentTime = to;
    setPosition(to);
  }

  return { isPlaying, position, length, toggle, seek };
}
