/*
 * Lets the owner rename a group, choose who answers, add or remove members and delete it. The
 * group and the vorls come in as props, and the members and title are worked out from them on each
 * render. Controls send requests instead of changing a local copy, so the page shows a change once
 * new props arrive. The exceptions are the name being typed and whether the question about
 * deleting is open, which are local state.
 */
import { useState } from 'react';
import {
  type GroupReplyMode,
  groupTitle,
  MAX_GROUP_MEMBERS,
  MIN_GROUP_MEMBERS,
} from '../../../core/foundation/vocabulary/group-names.ts';
import type { Group, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { GroupAvatar } from '../../avatar/group-avatar.tsx';
import { groupsApi } from '../../client/requests/groups.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { Page } from '../../kit/pages/page.tsx';
import { groupHref } from '../../kit/pages/routes.ts';
import { SidePage } from '../../kit/pages/side-page.tsx';
import { ButtonRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { FaceAndName } from './face-and-name.tsx';
import { type Member, membersOf } from './members.ts';

/**
 * The value goes into the update request as the reply mode, while the label is what the owner
 * reads.
 */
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
  const title = groupTitle(group.name, members);
  return (
    <SidePage label={`Details of ${title}`} back={{ href: groupHref(group.id), name: 'Chat' }}>
      <Page
        title="Group details"
        actions={<GroupAvatar members={members.map(({ vorl }) => vorl)} size={56} />}
      >
        <NameField group={group} placeholder={groupTitle('', members)} />
        <h2 className="group-title">Who answers</h2>
        <Segmented
          label="Who answers"
          value={group.replyMode}
          options={REPLY_MODES}
          onChange={(replyMode) => change(groupsApi.update(group.id, { replyMode }))}
        />
        <p className="group-note">When you ask nobody in particular. With @ you choose yourself.</p>
        <Members groupId={group.id} members={members} vorls={vorls} />
        <DeleteGroup groupId={group.id} title={title} />
      </Page>
    </SidePage>
  );
}

/**
 * The request is already under way when it gets here. The function passed on returns that same
 * promise, so calling it doesn't send anything a second time.
 */
const change = (request: Promise<unknown>) => attempt(() => request);

/** Saves the name when the owner leaves it. */
function NameField({ group, placeholder }: { group: Group; placeholder: string }) {
  // Null means that the owner hasn't typed since the last save, and the field then shows the
  // group's own name. An empty string is a real draft: "??" keeps it in the field, so a name can
  // be cleared.
  const [draft, setDraft] = useState<string | null>(null);

  async function save(): Promise<void> {
    // Leaving the field without typing sends nothing.
    if (draft === null) return;
    await change(groupsApi.update(group.id, { name: draft }));
    // The draft goes after the wait, so the field keeps showing what was typed while the request
    // runs and turns to the group's name afterwards.
    setDraft(null);
  }

  return (
    <label className="field">
      Name
      <input
        value={draft ?? group.name}
        maxLength={60}
        placeholder={placeholder}
        onChange={(event) => setDraft(event.target.value)}
        onBlur={save}
        onKeyDown={({ key }) => key === 'Enter' && save()}
      />
    </label>
  );
}

interface MembersProps {
  groupId: string;
  members: Member[];
  vorls: Vorl[];
}

/** The members, and below them those who could join. It is one list, so that the focus goes along with a vorl. */
function Members({ groupId, members, vorls }: MembersProps) {
  // Membership is looked up by id among the members, and the same test splits off the others and
  // picks each row's button, so a vorl can't stand in both parts of the list.
  const isMember = ({ id }: Vorl) => members.some(({ vorlId }) => vorlId === id);
  const others = vorls.filter((vorl) => !isMember(vorl));
  // Both limits are inclusive: at the minimum every "Remove" is disabled, and at the maximum every
  // "Add" is, so one press can't take the group past either.
  const isSmall = members.length <= MIN_GROUP_MEMBERS;
  const isFull = members.length >= MAX_GROUP_MEMBERS;
  return (
    <>
      <h2 className="group-title">Members</h2>
      <ul className="group" aria-label="Members">
        {[...members.map(({ vorl }) => vorl), ...others].map((vorl) => {
          // Word, request and lock are chosen together, so they can't disagree. Both requests take
          // the group's id and then the vorl's, which lets one click handler serve either. "as
          // const" keeps each triple a tuple, so that every part has its own type.
          const [verb, act, cannot] = isMember(vorl)
            ? (['Remove', groupsApi.removeMember, isSmall] as const)
            : (['Add', groupsApi.addMember, isFull] as const);
          return (
            <li key={vorl.id} className="row">
              <FaceAndName vorl={vorl} />
              <button
                type="button"
                className={`button is-small ${verb === 'Add' ? '' : 'is-quiet'}`}
                aria-label={`${verb} ${vorl.name}`}
                disabled={cannot}
                onClick={() => change(act(groupId, vorl.id))}
              >
                {verb}
              </button>
            </li>
          );
        })}
      </ul>
      <p className="group-note">
        A group has {MIN_GROUP_MEMBERS} to {MAX_GROUP_MEMBERS} vorls. Who joins later doesn't learn what was
        said before.
      </p>
    </>
  );
}

function DeleteGroup({ groupId, title }: { groupId: string; title: string }) {
  // The sheet is mounted while this is true, so the first press merely opens the question; the
  // request to remove the group waits for the confirmation.
  const [isAsking, setIsAsking] = useState(false);
  return (
    <Section>
      <ButtonRow kind="danger" title="Delete group" onClick={() => setIsAsking(true)} />
      {isAsking && (
        <ConfirmSheet
          title={`Delete ${title}?`}
          lead="Everything said here goes with it. Your vorls stay, and so do their own chats."
          confirm="Delete"
          onConfirm={() => groupsApi.remove(groupId)}
          onClose={() => setIsAsking(false)}
        />
      )}
    </Section>
  );
}
