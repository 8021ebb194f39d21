import { ArrowLeft, Trash2 } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { LinkAnswer, LinkChange } from '#channel/share/requests.ts';
import { isPassword, PASSWORD_MAX, type ShareComment, type ShareLink } from '#channel/share/share-records.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { clockText } from '#shared/time-text.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { LINKS } from './ko-review-links.ts';
import styles from './links.module.css';
import { linkFailure, links, noteLinks } from './links-store.ts';
import { LinkAddress, SwitchRow } from './row-link.tsx';

export function LinkFacts({ link }: { link: ShareLink }) {
  const facts = [
    link.state === 'live' && LINKS.until(link.expiresAt),
    LINKS.views(link.views),
    LINKS.commentCount(link.comments),
  ];
  return (
    <span className={styles.facts}>
      <strong>{link.title || LINKS.unnamed}</strong>
      <span className="figures">
        <b data-state={link.state}>{LINKS.states[link.state]}</b> · {facts.filter(Boolean).join(' · ')}
      </span>
    </span>
  );
}

export function LinkDetail({ link, onBack }: { link: ShareLink; onBack(): void }) {
  const { share } = qxDesktop!.shorts;
  const { id, state } = link;
  const [isBusy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const [wantsPassword, setWantsPassword] = useState(false);
  const [password, setPassword] = useState('');

  const run = async (call: () => Promise<LinkAnswer>) => {
    if (isBusy) return false;
    setBusy(true);
    setOutcome(null);
    const answer = await signedCall(call);
    setBusy(false);
    if (answer.ok) noteLinks([answer.share]);
    setOutcome(answer.ok ? { text: LINKS.saved } : linkFailure(answer.reason));
    return answer.ok;
  };
  const update = (change: LinkChange) => run(() => share.update({ id, ...change }));
  const togglePassword = (isOn: boolean) => {
    setWantsPassword(isOn);
    if (link.hasPassword) void update({ password: null });
  };
  const savePassword = async () => {
    if (!isPassword(password)) setOutcome({ text: LINKS.shortPassword, failed: true });
    else if (await update({ password })) setPassword('');
  };

  const isLocked = link.hasPassword || wantsPassword;
  return (
    <div className={styles.form}>
      <div className={styles.line}>
        <IconButton icon={<ArrowLeft size={16} />} label={LINKS.back} autoFocus onClick={onBack} />
        <LinkFacts link={link} />
        {state !== 'hidden' && (
          <Button
            busy={isBusy}
            onClick={() => (state === 'live' ? run(() => share.stop({ id })) : update({ restore: true }))}
          >
            {state === 'live' ? LINKS.stop : LINKS.reopen}
          </Button>
        )}
      </div>
      {state === 'live' && (
        <>
          <LinkAddress url={link.url} />
          <SwitchRow label={LINKS.usePassword} on={isLocked} onToggle={togglePassword} />
          {isLocked && (
            <div className={styles.line}>
              <TextField
                label={LINKS.newPassword}
                type="password"
                placeholder={link.hasPassword ? LINKS.newPassword : LINKS.notLockedYet}
                maxLength={PASSWORD_MAX}
                value={password}
                onChange={setPassword}
              />
              <Button onClick={savePassword}>{LINKS.setPassword}</Button>
            </div>
          )}
          <SwitchRow
            label={LINKS.download}
            on={link.allowDownload}
            onToggle={(on) => update({ allowDownload: on })}
          />
          <SwitchRow
            label={LINKS.comments}
            on={link.allowComments}
            onToggle={(on) => update({ allowComments: on })}
          />
        </>
      )}
      <OutcomeLine outcome={outcome} />
      <Comments id={id} onOutcome={setOutcome} />
    </div>
  );
}

const changeLink = (id: string, change: Partial<ShareLink>) =>
  noteLinks([{ ...links.get().known[id]!, ...change }]);

function Comments({ id, onOutcome }: { id: string; onOutcome(outcome: Outcome | null): void }) {
  const [list, setList] = useState<OkAnswer<{ comments: ShareComment[] }> | null>(null);
  const [deleted, setDeleted] = useState<readonly string[]>([]);
  const [armed, setArmed] = useArmed('[data-comment-delete]');

  useEffect(() => {
    const { share } = qxDesktop!.shorts;
    let isShown = true;
    void signedCall(() => share.comments({ id })).then(async (answer) => {
      if (!isShown) return;
      setList(answer);
      if (!answer.ok) return;
      changeLink(id, { comments: answer.comments.length });
      if (answer.comments.length > 0 && (await share.markRead({ id }).catch(() => null))?.ok)
        changeLink(id, { newComments: 0 });
    });
    return () => {
      isShown = false;
    };
  }, [id]);

  const remove = async (commentId: string) => {
    setArmed(armed === commentId ? null : commentId);
    if (armed !== commentId) return;
    const answer = await signedCall(() => qxDesktop!.shorts.share.deleteComment({ id, commentId }));
    onOutcome(answer.ok ? null : linkFailure(answer.reason));
    if (!answer.ok) return;
    setDeleted((before) => [...before, commentId]);
    changeLink(id, { comments: Math.max(0, links.get().known[id]!.comments - 1) });
  };

  if (list && !list.ok) return <OutcomeLine outcome={linkFailure(list.reason)} />;
  const comments = list?.comments.filter((comment) => !deleted.includes(comment.id)) ?? [];
  return (
    <ul className={styles.comments}>
      {comments.length === 0 && <li>{list ? LINKS.noComments : LINKS.commentsLoading}</li>}
      {comments.map((comment) => (
        <li key={comment.id}>
          <b className="figures">{clockText(comment.at / 10)}</b>
          <div>
            {comment.name ?? LINKS.anonymous} · {dateText(comment.createdAt, new Date())}
            <blockquote>{comment.text}</blockquote>
          </div>
          <Button
            kind={armed === comment.id ? 'danger' : 'quiet'}
            icon={<Trash2 size={16} />}
            aria-label={armed === comment.id ? LINKS.sure : LINKS.deleteComment}
            data-comment-delete
            onClick={() => remove(comment.id)}
          >
            {armed === comment.id && LINKS.sure}
          </Button>
        </li>
      ))}
    </ul>
  );
}
