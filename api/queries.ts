/** What a route can be told after the "?" of its address. Both the routes and the page are held to these names. */
export interface Queries {
  'GET /api/attachments/:id': 'download';
  'GET /api/events/poll': 'after' | 'wait';
  'DELETE /api/family/:id': 'force';
  'GET /api/groups/:id/messages': Paging;
  'GET /api/img': 'u' | 'found';
  'GET /api/settings/cloud': 'models';
  'GET /api/vorls/:id/activity': 'limit';
  'GET /api/vorls/:id/approvals': 'status';
  'GET /api/vorls/:id/files': 'path' | 'download';
  'GET /api/vorls/:id/files/info': 'path';
  'GET /api/vorls/:id/messages': Paging;
  'GET /api/vorls/:id/notes': 'q' | 'limit';
  'GET /api/vorls/:id/tasks': 'status';
  'POST /api/vorls/:id/warm': 'call';
  'POST /hooks/:triggerId': 'secret';
}

type Paging = 'before' | 'limit';

export type QueryName = Queries[keyof Queries];
