import { useEffect } from 'react';
import { isRecord } from '../../../../core/foundation/text/json.ts';
import type { AlarmData } from '../../../../core/foundation/vocabulary/alarm.ts';
import type { Message } from '../../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../../core/foundation/vocabulary/stored.ts';
import { onChanges } from '../../../client/events/event-stream.ts';
import { api } from '../../../client/requests/api.ts';
import { transport } from '../../../client/transport.ts';
import { ringAlarm } from './alarm-ring.ts';

const RINGS_WITHIN_MS = 60_000;

/** Whether a message is an alarm that goes off now, not one that was missed or comes late. */
export function isAlarmMessage({ role, data, createdAt }: Message, now = Date.now()): boolean {
  const alarm: Stored<AlarmData> | null = isRecord(data.alarm) ? data.alarm : null;
  const isFresh = now - Date.parse(createdAt) < RINGS_WITHIN_MS;
  return role === 'vorl' && alarm !== null && !alarm.missed && isFresh;
}

/** Rings for the alarms of all vorls while the page is open. */
export function useAlarms(): void {
  useEffect(() => {
    const stream = transport().events(api.eventsUrl());
    onChanges(stream, ['message.created'], ({ message }) => {
      // Without sound there is still the message.
      if (isAlarmMessage(message)) ringAlarm().catch(() => undefined);
    });
    return () => stream.close();
  }, []);
}
