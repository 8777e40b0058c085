import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { pause } from '../../kit/timers.ts';

/** Wider frames take a phone too long to read. */
const WIDEST_FRAME = 720;

export type CameraTrouble = 'unavailable' | 'refused';

export interface QrCameraOptions {
  /** Codes that begin otherwise are passed over. */
  prefix: string;
  /** The pause between two looks. */
  pauseMs?: number;
  /** Called once, with the first code that fits. */
  onCode(text: string): void;
}

/** Plays the camera in the `<video>` that is given `video` as its ref, and watches it for a QR code. */
export function useQrCamera({ prefix, pauseMs = 150, onCode }: QrCameraOptions) {
  const video = useRef<HTMLVideoElement>(null);
  const [trouble, setTrouble] = useState<CameraTrouble | null>(null);
  const found = useEffectEvent(onCode);

  useEffect(() => {
    // A page that was opened over plain HTTP from another computer has none.
    const hasCamera = Boolean(navigator.mediaDevices?.getUserMedia);
    setTrouble(hasCamera ? null : 'unavailable');
    if (!hasCamera) return;

    let isWanted = true;
    let camera: MediaStream | undefined;
    const switchOff = () => {
      for (const track of camera?.getTracks() ?? []) track.stop();
    };

    async function watch(): Promise<void> {
      camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } });
      const view = video.current;
      if (!isWanted || !view) return switchOff();
      view.srcObject = camera;
      const [read] = await Promise.all([frameReader(view), view.play()]);
      while (isWanted) {
        const text = read();
        if (text?.startsWith(prefix)) return found(text);
        await pause(pauseMs);
      }
    }

    watch().catch(() => {
      switchOff();
      if (isWanted) setTrouble('refused');
    });
    return () => {
      isWanted = false;
      switchOff();
    };
  }, [prefix, pauseMs]);

  return { video, trouble };
}

/** Reads the QR code in what the video shows at that moment, if there is one. */
async function frameReader(video: HTMLVideoElement): Promise<() => string | undefined> {
  const readQr = (await import('jsqr')).default.default;
  const canvas = document.createElement('canvas');
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  return () => {
    if (!pen || video.readyState < video.HAVE_CURRENT_DATA || video.videoWidth === 0) return;
    const width = Math.min(video.videoWidth, WIDEST_FRAME);
    const height = Math.round((video.videoHeight * width) / video.videoWidth);
    Object.assign(canvas, { width, height });
    pen.drawImage(video, 0, 0, width, height);
    const { data } = pen.getImageData(0, 0, width, height);
    return readQr(data, width, height, { inversionAttempts: 'dontInvert' })?.data;
  };
}
