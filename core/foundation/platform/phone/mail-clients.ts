/*
 * Gives null on a phone in place of mail clients.
 */
import type * as computer from '../computer/mail-clients.ts';

export const mailClients: typeof computer.mailClients = null;
