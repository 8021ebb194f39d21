import { ChevronRight, Link2 } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import type { ShareLink } from '#channel/share/share-records.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { useOutdatedFilms } from '#ui/editor/films/clips-now.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { LINKS } from './ko-review-links.ts';
import { LinkDetail, LinkFacts } from './link-detail.tsx';
import styles from './links.module.css';
import { linkFailure, links, noteLinks } from './links-store.ts';

export function LinkListButton() {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button icon={<Link2 size={16} />} onClick={() => setOpen(true)}>
        {LINKS.title}
      </Button>
      {isOpen && (
        <Dialog title={LINKS.title} wide onClose={() => setOpen(false)}>
          <LinkList />
        </Dialog>
      )}
    </>
  );
}

function LinkList() {
  const [list, setList] = useState<OkAnswer<{ shares: ShareLink[] }> | null>(null);
  const [openId, setOpenId] = useState<string | null>(null);
  const [leftId, setLeftId] = useState<string | null>(null);
  const known = useStore(links, (state) => state.known);
  const [library] = useAnswer(qxDesktop!.shorts.library.list);
  const films = library?.ok ? library.items.filter(({ share }) => share) : [];
  const isOutdated = useOutdatedFilms(films);
  const read = useCallback(async () => {
    setList(null);
    const answer = await signedCall(qxDesktop!.shorts.share.list);
    if (answer.ok) noteLinks(answer.shares);
    setList(answer);
  }, []);
  useEffect(() => void read(), [read]);

  if (!list) return <PanelState kind="loading" title={LINKS.loading} />;
  if (!list.ok) {
    const action = { label: LINKS.retry, onClick: read };
    return <PanelState kind="failed" title={linkFailure(list.reason).text} action={action} />;
  }
  if (list.shares.length === 0)
    return <PanelState kind="empty" icon={<Link2 size={22} />} title={LINKS.empty} text={LINKS.emptyNext} />;
  if (openId) {
    const back = () => {
      setLeftId(openId);
      setOpenId(null);
    };
    return <LinkDetail link={known[openId]!} onBack={back} />;
  }
  return (
    <ul className={styles.list}>
      {list.shares.map(({ id }) => {
        const link = known[id]!;
        const film = films.find(({ share }) => share!.id === id);
        return (
          <li key={id}>
            {/* biome-ignore lint/a11y/noAutofocus: the keyboard returns to the row that it left */}
            <button type="button" autoFocus={id === leftId} onClick={() => setOpenId(id)}>
              <LinkFacts link={link} />
              {link.state === 'live' && film && isOutdated(film) && <Chip tone="warn">{LINKS.outdated}</Chip>}
              {link.newComments > 0 && <Chip tone="accent">{LINKS.newComments(link.newComments)}</Chip>}
              <ChevronRight size={16} />
            </button>
          </li>
        );
      })}
    </ul>
  );
}
