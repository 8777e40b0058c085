import { vorlHref } from '../../kit/pages/routes.ts';
import { QuickChat } from '../../village/quick-chat/quick-chat.tsx';
import { useWindowMark } from './window-mark.ts';

/** The quick chat as a window of its own; in a tab it does without the desktop. */
export function QuickWindow({ vorlId }: { vorlId: string }) {
  const bridge = window.kelvoQuick;
  useWindowMark('data-quick');
  return (
    <main>
      <h1 className="for-screen-readers">Quick chat</h1>
      <QuickChat
        vorlId={vorlId}
        closeWhenLeft={bridge !== undefined}
        onClose={() => (bridge ?? window).close()}
        onOpenChat={() => (bridge ? bridge.openChat() : window.location.assign(vorlHref(vorlId)))}
      />
    </main>
  );
}
