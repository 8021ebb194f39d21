import {
  Bell,
  CircleAlert,
  CircleCheck,
  Clock,
  type LucideIcon,
  Megaphone,
  MessageCircle,
} from 'lucide-react';
import { useRef, useState } from 'react';
import { asRecord } from '#shared/record.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { Popover } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { openNoticeTarget } from '#ui/places/place.ts';
import styles from './inbox.module.css';
import { forgetProject, type InboxNotice, inbox, markRead, ownerOf, shownNotices } from './inbox-store.ts';
import { INBOX } from './ko-inbox.ts';

/** Icons by kind of notice. All other kinds report problems and share one icon. */
const MARKS: Partial<Record<InboxNotice['kind'], LucideIcon>> = {
  notice: Megaphone,
  'inquiry-reply': MessageCircle,
  'render-done': CircleCheck,
  'upload-done': CircleCheck,
  'draft-made': CircleCheck,
  'upload-scheduled': Clock,
};

/** Server notices and replies are opened by their own features, which register their kind as a target. */
function destinationOf({ id, kind, target }: InboxNotice) {
  return kind === 'notice' || kind === 'inquiry-reply'
    ? { screen: kind, id: id.slice(kind.length + 1) }
    : target;
}

function InboxList({ list, now, onClose }: { list: InboxNotice[]; now: Date; onClose: () => void }) {
  const open = async (notice: InboxNotice) => {
    markRead(notice.id);
    const destination = destinationOf(notice);
    if (!destination) return;
    onClose();
    const answer = asRecord(await openNoticeTarget(destination, notice));
    if (answer?.reason === 'not-found') forgetProject(destination.id!);
  };
  const openGuide = ({ id, platform }: InboxNotice) => {
    markRead(id);
    if (platform) void pressed(qxDesktop!.shorts.social.deletionGuide({ platform }), 'page');
  };
  return (
    <ul>
      {list.map((notice) => {
        const { id, kind, text, at, read, platform } = notice;
        const Mark = MARKS[kind] ?? CircleAlert;
        return (
          <li key={id} className={styles.item}>
            <button
              type="button"
              className={styles.row}
              data-unread={!read || undefined}
              onClick={() => open(notice)}
            >
              <Mark size={16} />
              <span>
                {kind === 'inquiry-reply' && <strong>{INBOX.answered}</strong>}
                <span>{text}</span>
                <time>{dateText(at, now)}</time>
              </span>
              {!read && <i role="img" aria-label={INBOX.unread} />}
            </button>
            {kind === 'connection-revoke-left' && platform && (
              <Button onClick={() => openGuide(notice)}>{INBOX.guide}</Button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

export function InboxBell() {
  const anchor = useRef<HTMLButtonElement>(null);
  const [isOpen, setOpen] = useState(false);
  const list = shownNotices(
    useStore(inbox, (state) => state),
    ownerOf(useAuth()?.email),
  );
  const unread = list.filter(({ read }) => !read).length;
  const close = () => setOpen(false);
  return (
    <span className={styles.bell}>
      <IconButton
        ref={anchor}
        label={INBOX.bell(unread)}
        icon={<Bell size={16} />}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      {unread > 0 && <b aria-hidden>{unread}</b>}
      {isOpen && (
        <Popover anchor={anchor} label={INBOX.title} onClose={close}>
          <div className={styles.inbox}>
            <h3>{INBOX.title}</h3>
            {list.length > 0 ? (
              <InboxList list={list} now={new Date()} onClose={close} />
            ) : (
              <p>{INBOX.empty}</p>
            )}
          </div>
        </Popover>
      )}
    </span>
  );
}
