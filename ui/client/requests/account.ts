import type { DevicesView } from '../../../api/routes/account.ts';
import type { AccountStatus } from '../../../core/devices/account/account-service.ts';
import { request } from '../request.ts';

/** Only a new account's has a recovery key. */
export type AccountAnswer = AccountStatus & { recoveryKey?: string };

const post = (what: string, body?: object) => request<AccountAnswer>('POST', `/api/account/${what}`, body);

export const accountApi = {
  status: () => request<AccountStatus>('GET', '/api/account'),
  signUp: (email: string, password: string) => post('signup', { email, password }),
  signIn: (email: string, password: string, replace = false) => post('signin', { email, password, replace }),
  recover: (email: string, recoveryKey: string, password: string, replace = false) =>
    post('recover', { email, recoveryKey, password, replace }),
  signOut: () => post('signout'),
  sync: () => post('sync'),
  devices: () => request<DevicesView>('GET', '/api/account/devices'),
  signOutDevice: (device: string) => post('devices/signout', { device }),
  changePassword: (password: string, newPassword: string) => post('password', { password, newPassword }),
  remove: (password: string) => post('delete', { password }),
};
