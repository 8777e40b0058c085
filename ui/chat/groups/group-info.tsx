import { useState } from 'react';
import {
  type GroupReplyMode,
  groupLabels,
  groupTitle,
  MAX_GROUP_MEMBERS,
  MIN_GROUP_MEMBERS,
} from '../../../core/foundation/group-names.ts';
import type { Group, Vorl } from '../../../core/foundation/records.ts';
import { groupsApi } from '../../shell/client/groups.ts';
import { errorText } from '../../shell/client/request.ts';
import { Page, Segmented, Sheet } from '../../shell/kit/controls.tsx';
import { toast } from '../../shell/kit/toast.tsx';
import { groupHref } from '../../shell/routes.ts';
import { SidePage } from '../../shell/side-page.tsx';
import { GroupAvatar } from '../../village/avatar/group-avatar.tsx';
import { FaceAndName } from './face-and-name.tsx';
import { membersOf } from './group-chat.tsx';
import './group-info.css';

const REPLY_MODES: { value: GroupReplyMode; label: string }[] = [
  { value: 'all', label: 'Everyone' },
  { value: 'mentions', label: 'Who spoke last' },
];

interface GroupInfoProps {
  group: Group;
  /** All of the owner's vorls. */
  vorls: Vorl[];
}

/** What the owner can change about a group. Each change shows when the core has made it. */
export function GroupInfo({ group, vorls }: GroupInfoProps) {
  const members = membersOf(group, vorls);
  const others = vorls.filter((vorl) => !members.includes(vorl));
  const title = groupTitle(group.name, groupLabels(members));
  const canLeave = members.length > MIN_GROUP_MEMBERS;
  const isFull = members.length >= MAX_GROUP_MEMBERS;

  return (
    <SidePage label={`Details of ${title}`} chat={{ href: groupHref(group.id), name: 'Chat' }}>
      <Page title="Group details" actions={<GroupAvatar members={members} size={56} />}>
        <NameField key={group.name} group={group} placeholder={groupTitle('', groupLabels(members))} />

        <h2 className="group-title">Who answers</h2>
        <Segmented
          label="Who answers"
          value={group.replyMode}
          options={REPLY_MODES}
          onChange={(replyMode) => change(groupsApi.update(group.id, { replyMode }))}
        />
        <p className="group-note">When you ask nobody in particular. With @ you choose yourself.</p>

        <h2 className="group-title">Members</h2>
        <ul className="group" aria-label="Members">
          {members.map((vorl) => (
            <li key={vorl.id} className="row">
              <FaceAndName vorl={vorl} />
              {canLeave && (
                <button
                  type="button"
                  className="button is-small"
                  aria-label={`Remove ${vorl.name}`}
                  onClick={() => change(groupsApi.removeMember(group.id, vorl.id))}
                >
                  Remove
                </button>
              )}
            </li>
          ))}
        </ul>
        {!canLeave && <p className="group-note">A group needs at least {MIN_GROUP_MEMBERS} vorls.</p>}
        {isFull && <p className="group-note">A group holds up to {MAX_GROUP_MEMBERS} vorls.</p>}

        {others.length > 0 && !isFull && (
          <>
            <h2 className="group-title">Add</h2>
            <ul className="group" aria-label="Vorls to add">
              {others.map((vorl) => (
                <li key={vorl.id} className="row">
                  <FaceAndName vorl={vorl} />
                  <button
                    type="button"
                    className="button is-small"
                    aria-label={`Add ${vorl.name}`}
                    onClick={() => change(groupsApi.addMember(group.id, vorl.id))}
                  >
                    Add
                  </button>
                </li>
              ))}
            </ul>
            <p className="group-note">Who joins later doesn't learn what was said before.</p>
          </>
        )}
        <DeleteGroup group={group} title={title} />
      </Page>
    </SidePage>
  );
}

async function change(request: Promise<unknown>): Promise<void> {
  try {
    await request;
  } catch (error) {
    toast(errorText(error));
  }
}

/** Saves the name when the owner is done with it. */
function NameField({ group, placeholder }: { group: Group; placeholder: string }) {
  const [name, setName] = useState(group.name);
  const save = () => {
    if (name.trim() !== group.name) void change(groupsApi.update(group.id, { name }));
  };
  return (
    <label className="field">
      Name
      <input
        value={name}
        maxLength={60}
        placeholder={placeholder}
        onChange={(event) => setName(event.target.value)}
        onBlur={save}
        onKeyDown={(event) => event.key === 'Enter' && save()}
      />
    </label>
  );
}

function DeleteGroup({ group, title }: { group: Group; title: string }) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <div className="group group-info-end">
      <button type="button" className="row is-danger" onClick={() => setIsAsking(true)}>
        <span className="row-text">Delete group</span>
      </button>
      {isAsking && (
        <Sheet title={`Delete ${title}?`} onClose={() => setIsAsking(false)}>
          <p>Everything said here goes with it. Your vorls stay, and so do their own chats.</p>
          <div className="actions">
            <button type="button" className="button" onClick={() => setIsAsking(false)}>
              Cancel
            </button>
            <button
              type="button"
              className="button is-danger"
              onClick={() => change(groupsApi.remove(group.id))}
            >
              Delete
            </button>
          </div>
        </Sheet>
      )}
    </div>
  );
}
