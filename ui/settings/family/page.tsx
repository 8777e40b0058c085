/*
 * Shows the family settings and picks what to render from the links that useFamilyView returns. A
 * link in which this device is the child leads to the guardian's page; otherwise the links are
 * listed as children, and an empty list gives the offer to start or join. Sheets and child pages
 * hand changed links back through put and report removals through drop, so one shared list feeds
 * the whole page. The open child and the current invitation are kept as ids and looked up in that
 * list on each render.
 */
import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { Icon } from '../../kit/icon.tsx';
import { Page } from '../../kit/pages/page.tsx';
import { SidePage } from '../../kit/pages/side-page.tsx';
import { ButtonRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { Loading } from '../../kit/states/loading.tsx';
import { ChildLinkPage } from './child-page.tsx';
import { GuardianLinkPage } from './guardian-page.tsx';
import { AddChildSheet, InviteSheet } from './invite.tsx';
import { JoinFamilySheet } from './join-sheet.tsx';
import { familyLinkSummary } from './texts.ts';
import { useFamilyView } from './use-family-view.ts';
import './family.css';

const WHAT_IT_IS =
  "A parent can look after a child's Vorls: how many they have, what they can do, and reminders. What a child says to their vorls is never shared.";

/** One of three faces: a guardian's children, a child's guardian, or the offer to become either. */
export function FamilyPage() {
  // links is null until the first load succeeds, which differs from an empty list: null shows the
  // loading state or an error, empty shows the offer.
  const { links, missing, problem, error, put, drop } = useFamilyView();
  // An id rather than the link itself, so that the open page gets the newest link after each put
  // or refresh.
  const [openId, setOpenId] = useState<string | null>(null);
  const [sheet, setSheet] = useState<'add' | 'join' | null>(null);
  const [invitedId, setInvitedId] = useState<string | null>(null);

  // role is this device's own side of the link, so 'child' means that the peer is the guardian.
  const guardian = links?.find(({ role }) => role === 'child');
  // Empty for a child's device, which hides the list, the add button and both lookups below in one
  // go.
  const children = guardian ? [] : (links ?? []);
  // If the link disappears from the list, this becomes undefined and the page falls back to the
  // list by itself.
  const open = children.find(({ id }) => id === openId);
  const invited = children.find(({ id }) => id === invitedId);
  const trouble = <Trouble error={error} problem={problem} />;

  // Replaces the whole page, so the sheets below aren't rendered while a child is open. The hooks
  // above have run by then, which keeps their order the same in both cases.
  if (open) {
    return (
      <SidePage key={open.id} label={open.peerName} back={{ name: 'Family', onClick: () => setOpenId(null) }}>
        <div className="page">
          {trouble}
          <ChildLinkPage link={open} onChange={put} onRemoved={() => drop(open.id)} />
        </div>
      </SidePage>
    );
  }

  // Shown in the header once there is at least one child; with no links at all, Offer holds the
  // way to the same sheet.
  const addChild = (
    <button type="button" className="button is-small" onClick={() => setSheet('add')}>
      <Icon name="plus" size={16} /> Add a child
    </button>
  );
  return (
    <SidePage label="Family" back={{ href: '#/chats', name: 'Vorls' }}>
      <Page
        title="Family"
        subtitle={links?.length === 0 && WHAT_IT_IS}
        actions={children.length > 0 && addChild}
      >
        {trouble}
        {!links && !error && <Loading />}
        {guardian && <GuardianLinkPage link={guardian} onLeft={() => drop(guardian.id)} />}
        {children.length > 0 && <Children links={children} onOpen={setOpenId} />}
        {links?.length === 0 && <Offer missing={missing} onChoose={setSheet} />}
      </Page>
      {sheet === 'join' && <JoinFamilySheet onJoined={put} onClose={() => setSheet(null)} />}
      {sheet === 'add' && (
        <AddChildSheet
          onLinked={(link) => {
            // The link has to be in the list, because the invitation is found there by its id.
            put(link);
            setInvitedId(link.id);
          }}
          onClose={() => setSheet(null)}
        />
      )}
      {invited && (
        <InviteSheet
          link={invited}
          problem={problem}
          onChange={put}
          onClose={() => {
            // Closing the invitation leads straight to that child's page instead of back to the
            // list.
            setInvitedId(null);
            setOpenId(invited.id);
          }}
        />
      )}
    </SidePage>
  );
}

/**
 * An error takes the place of a problem when both are set, and is announced as an alert rather
 * than a quiet status.
 */
function Trouble({ error, problem }: { error: string | null; problem: string | null }) {
  if (!error && !problem) return null;
  return (
    <p className={error ? 'family-trouble error' : 'family-trouble'} role={error ? 'alert' : 'status'}>
      {error ?? problem}
    </p>
  );
}

/**
 * Each row shows up to three of the child's vorls, so a child with five still gets three faces.
 * The person icon stands in both before the first status and when the status has no vorls.
 */
function Children({ links, onOpen }: { links: FamilyLink[]; onOpen(linkId: string): void }) {
  return (
    <Section
      title="The children you look after"
      note="Limits and reminders reach a child's device when its Vorls is open and connected to the internet."
    >
      {links.map((link) => (
        <button key={link.id} type="button" className="row" onClick={() => onOpen(link.id)}>
          <span className="family-faces">
            {link.status?.vorls.slice(0, 3).map(({ id, look }) => (
              <Avatar key={id} look={look} size={36} title="" still />
            ))}
            {!link.status?.vorls.length && <Icon name="person" size={24} />}
          </span>
          <span className="row-text">
            <span>{link.peerName}</span>
            <small>{familyLinkSummary(link)}</small>
          </span>
          <Icon name="chevron" size={18} />
        </button>
      ))}
    </Section>
  );
}

interface OfferProps {
  /** Why this device can't begin a family. */
  missing: string | null;
  onChoose(sheet: 'add' | 'join'): void;
}

/**
 * With a reason in missing, the parent's row becomes plain text that can't be pressed, while
 * joining as a child stays possible.
 */
function Offer({ missing, onChoose }: OfferProps) {
  return (
    <>
      <Section>
        {missing ? (
          <Row icon="family" tint="teal" title="I'm a parent" detail={missing} />
        ) : (
          <ButtonRow
            kind="opens"
            icon="family"
            tint="teal"
            title="I'm a parent"
            detail="Look after a child's Vorls: set limits and rules, and send reminders."
            onClick={() => onChoose('add')}
          />
        )}
        <ButtonRow
          kind="opens"
          icon="qr"
          tint="indigo"
          title="Join a family"
          detail="Use the code your parent shows you."
          onClick={() => onChoose('join')}
        />
      </Section>
      <Section
        title="How it works"
        note="Messages between the two devices are sealed, so Vorls' family service only passes along what it can't read. Parents see how many vorls a child has and when they last chatted, never what they say."
      >
        <ol className="family-steps family-card">
          <li>A parent adds their child and gets a code.</li>
          <li>The child enters it in their own Vorls, on their own device.</li>
          <li>
            From then on the parent's limits apply there, and reminders arrive in the child's chat from their
            vorl.
          </li>
        </ol>
      </Section>
    </>
  );
}
