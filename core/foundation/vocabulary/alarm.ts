/** A routine whose instructions begin so is an alarm: the rest is what it's for, and no brain is needed. */
export const ALARM = '[alarm] ';

interface Instructed {
  instructions: string;
}
export const isAlarm = ({ instructions }: Instructed): boolean => instructions.startsWith(ALARM);
/** What an alarm is for. */
export const alarmLabel = ({ instructions }: Instructed): string => instructions.slice(ALARM.length).trim();

/** What the message carries with which it goes off. */
export interface AlarmData {
  label: string;
  routineId: string;
  /** Kelvo was closed when it was due. */
  missed?: true;
}
