import { type CameraTrouble, type QrCameraOptions, useQrCamera } from './use-qr-camera.ts';
import './qr.css';

interface QrScannerProps extends QrCameraOptions {
  /** What a screen reader calls the camera's view. */
  label: string;
  /** What stands in its place when there is nothing to see. */
  notes: Record<CameraTrouble, string>;
}

/** Shows what the camera sees, until that is a code. */
export function QrScanner({ label, notes, ...camera }: QrScannerProps) {
  const { video, trouble } = useQrCamera(camera);
  return (
    <div className="qr-scanner">
      <video ref={video} aria-label={label} hidden={trouble !== null} muted playsInline />
      {trouble ? <p role="status">{notes[trouble]}</p> : <i className="qr-corners" />}
    </div>
  );
}
