/*
 * Calls for the status, budget, model setup and keys behind the vorls' thinking, all sent through
 * `request`. Keys and settings travel in the JSON body, and removing a key needs no argument.
 */
import type { CloudChange } from '../../../core/models/cloud/cloud-setup.ts';
import { request } from '../request.ts';

/** What the vorls think with, and what that may cost. */
export const brainApi = {
  status: () => request('GET /api/status'),
  setBudget: (monthlyBudgetUsd: number) => request('PATCH /api/settings/budget', {}, { monthlyBudgetUsd }),

  setup: () => request('GET /api/setup'),
  chooseModel: (model: string) => request('POST /api/setup/model', {}, { model }),
  cancelDownload: () => request('DELETE /api/setup/download'),

  saveClaudeKey: (key: string) => request('PUT /api/settings/claude', {}, { key }),
  removeClaudeKey: () => request('DELETE /api/settings/claude'),

  // The route has no open part named `models`, so it becomes a query: with true the address ends
  // in `?models=1`, otherwise it has none.
  cloud: ({ models = false } = {}) => request('GET /api/settings/cloud', models ? { models: 1 } : {}),
  setCloud: (change: CloudChange) => request('PATCH /api/settings/cloud', {}, change),
  saveCloudCode: (key: string) => request('PUT /api/settings/cloud/key', {}, { key }),
  removeCloudCode: () => request('DELETE /api/settings/cloud/key'),
};
