/*
 * Gives null on a phone in place of mail clients.
 */
import type * as computer from './mail-clients.computer.ts';

export const mailClients: typeof computer.mailClients = null;
