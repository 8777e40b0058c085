import { useQrCamera } from './use-qr-camera.ts';
import './qr.css';

const TROUBLES = {
  unavailable: "This device's camera isn't available here. Paste the code instead.",
  refused: "Vorls can't use the camera. You can allow it in Settings, or paste the code.",
};

interface QrScannerProps {
  /** Codes that begin otherwise are passed over. */
  prefix: string;
  /** What a screen reader calls the camera's view. */
  label: string;
  onCode(text: string): void;
}

/** Shows what the camera sees, until that is a code. */
export function QrScanner({ prefix, label, onCode }: QrScannerProps) {
  const { video, trouble } = useQrCamera({ prefix, onCode });
  return (
    <div className="qr-scanner">
      <video ref={video} aria-label={label} hidden={trouble !== null} muted playsInline />
      {trouble && <p role="status">{TROUBLES[trouble]}</p>}
    </div>
  );
}
