// What a desktop app around the page lends it.

/** The desktop app's way to the computer's files; null in a browser and on the phone. */
export function desktopBridge(): DesktopFiles | null {
  const files = window.kelvoDesktop?.files;
  return files?.pickFolder && files.openPath && files.showInFolder ? (files as DesktopFiles) : null;
}

declare global {
  /** A desktop app around the page puts these on its windows; nowhere else do they exist. */
  interface Window {
    kelvoDesktop?: { files?: Partial<DesktopFiles>; pet?: DesktopPet };
    kelvoPet?: PetBridge;
    kelvoQuick?: { close(): void; openChat(): void };
  }
}

export interface DesktopFiles {
  /** Nothing when the owner cancels. */
  pickFolder(): Promise<string | null | undefined>;
  /** Answers what went wrong, or "". */
  openPath(path: string): Promise<string>;
  showInFolder(path: string): Promise<void>;
}

export interface DesktopPetState {
  enabled: boolean;
  vorlId: string | null;
  size: 'small' | 'medium' | 'large';
  roam: boolean;
}

export interface DesktopPet {
  get(): Promise<DesktopPetState | null | undefined>;
  onChange(listener: (state: DesktopPetState) => void): () => void;
  /** Nothing when nothing changed. */
  set(changes: Partial<DesktopPetState>): Promise<DesktopPetState | null | undefined>;
}

export interface PetBridgeState {
  /** In pixels. */
  size: number;
  quiet: boolean;
  napping: boolean;
  walking: number;
}

export interface HitRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface PetBridge {
  state(): Promise<PetBridgeState | null | undefined>;
  onState(listener: (state: PetBridgeState) => void): () => void;
  ready(): void;
  activity(): void;
  gone(): void;
  open(): void;
  chat?(): void;
  closeChat?(): void;
  menu(): void;
  drag(phase: 'start' | 'move' | 'end'): void;
  hover(overPet: boolean): void;
  /** Outside these regions the window lets the pointer through. */
  solid(regions: HitRect[]): void;
}
