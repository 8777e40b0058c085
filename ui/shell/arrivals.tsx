import { useEffect, useState } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import { GroupAvatar } from '../avatar/group-avatar.tsx';
import type { Arrival } from '../client/chat-list/chat-feed.ts';
import { groupName } from '../client/chat-list/chat-rows.ts';
import { chatPreview } from '../client/messages/previews.ts';
import { isPhone } from '../kit/device/platform.ts';
import { groupHref, vorlHref } from '../kit/pages/routes.ts';
import './arrivals.css';

const TOAST_MS = 5000;

/** Announces what arrives in other chats: outside the page while it is hidden, else for a moment on top of it. */
export function useArrivals() {
  const [arrival, setArrival] = useState<Arrival | null>(null);
  useEffect(() => {
    if (!arrival) return;
    const timer = setTimeout(() => setArrival(null), TOAST_MS);
    return () => clearTimeout(timer);
  }, [arrival]);

  return {
    arrival,
    announce(arrival: Arrival) {
      if (!document.hidden || !notify(arrival)) setArrival(arrival);
    },
    dismiss: () => setArrival(null),
  };
}

/** Answers whether the owner could be told this way. */
function notify(arrival: Arrival): boolean {
  // The phone's app has notifications of its own.
  if (isPhone() || !('Notification' in window) || Notification.permission !== 'granted') return false;
  const { chatId, title, text, href } = wordsOf(arrival);
  try {
    // A newer one of the same chat takes its place.
    const notice = new Notification(title, { body: text, tag: chatId });
    notice.onclick = () => {
      window.focus();
      window.location.hash = href;
      notice.close();
    };
    return true;
  } catch {
    // Android's browsers have the class but refuse to use it.
    return false;
  }
}

function wordsOf({ vorl, message, group }: Arrival) {
  const text = chatPreview(message);
  if (!group) return { chatId: vorl.id, title: vorl.name, text, href: vorlHref(vorl.id) };
  const { id } = group.group;
  return { chatId: id, title: groupName(group), text: `${vorl.name}: ${text}`, href: groupHref(id) };
}

interface ArrivalToastProps {
  arrival: Arrival | null;
  onClose(): void;
}

export function ArrivalToast({ arrival, onClose }: ArrivalToastProps) {
  return (
    <div role="status" className="arrivals">
      {arrival && <ArrivalLink key={arrival.message.id} arrival={arrival} onClose={onClose} />}
    </div>
  );
}

function ArrivalLink({ arrival, onClose }: { arrival: Arrival; onClose(): void }) {
  const { title, text, href } = wordsOf(arrival);
  return (
    <a className="arrival" href={href} onClick={onClose}>
      {arrival.group ? (
        <GroupAvatar members={arrival.group.members} size={40} />
      ) : (
        <Avatar look={arrival.vorl.look} size={40} title="" still />
      )}
      <span className="arrival-words">
        <strong>{title}</strong>
        <span>{text}</span>
      </span>
    </a>
  );
}
