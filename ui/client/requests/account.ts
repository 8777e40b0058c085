/*
 * Wrappers for the account routes, each handing its arguments to `request` and returning the
 * promise it gets back. Nothing is kept here between calls, and a refusal by the core reaches the
 * caller as an ApiError.
 */
import type { Choice } from '../../../core/devices/account/account-service.ts';
import { request } from '../request.ts';

export const accountApi = {
  status: () => request('GET /api/account'),
  // Passwords belong in the third argument, the JSON body. Anything extra in the second would be
  // written into the address as a query.
  signUp: (email: string, password: string) => request('POST /api/account/signup', {}, { email, password }),
  signIn: (email: string, password: string, choice: Choice) =>
    request('POST /api/account/signin', {}, { email, password, ...choice }),
  recover: (email: string, recoveryKey: string, password: string, choice: Choice) =>
    request('POST /api/account/recover', {}, { email, recoveryKey, password, ...choice }),
  signOut: () => request('POST /api/account/signout'),
  sync: () => request('POST /api/account/sync'),
  devices: () => request('GET /api/account/devices'),
  signOutDevice: (device: string) => request('POST /api/account/devices/signout', {}, { device }),
  changePassword: (password: string, newPassword: string) =>
    request('POST /api/account/password', {}, { password, newPassword }),
  remove: (password: string) => request('POST /api/account/delete', {}, { password }),
};
