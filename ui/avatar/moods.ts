/** What a vorl's face, marks and motion can show. */
export type AvatarMood =
  | 'idle'
  | 'thinking'
  | 'working'
  | 'waiting'
  | 'happy'
  | 'paused'
  | 'annoyed'
  | 'angry'
  | 'furious'
  | 'shouting'
  | 'dizzy'
  | 'sorry'
  | 'loving';

export const ANGRY_MOODS: ReadonlySet<AvatarMood> = new Set(['angry', 'furious', 'shouting']);
