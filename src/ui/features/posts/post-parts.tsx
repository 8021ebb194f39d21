import { CircleAlert, CircleCheck, CircleHelp, Clock, ExternalLink, LogIn } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { canTakeBack, type JobTone } from '#channel/publish/rules/job-reasons.ts';
import { handTextFor } from '#channel/publish/rules/platform-fit.ts';
import type { SocialPlatform } from '#shared/limits.ts';
import type { PostTexts, SocialJob } from '#shared/social.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { openSheet } from '#ui/account/sheets.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { CANCEL, HAND, POSTS } from './ko-posts.ts';
import { keepJob, refreshPosts } from './post-store.ts';
import styles from './posts.module.css';

const UPLOAD_PAGES: Record<SocialPlatform, string> = {
  youtube: 'https://www.youtube.com/upload',
  instagram: 'https://www.instagram.com/',
  tiktok: 'https://www.tiktok.com/upload',
  facebook: 'https://www.facebook.com/reels/create',
  threads: 'https://www.threads.com/',
  bluesky: 'https://bsky.app/',
};
const TONE_ICONS = { plain: CircleHelp, fail: CircleAlert, done: CircleCheck, wait: Clock };

/** Returns whether the system's browser opened. */
const openLink = async (url: string) =>
  (await qxDesktop!.shorts.openLink(url).catch(() => null))?.ok === true;

export function SignedInScreen({
  title,
  tools,
  children,
}: {
  title: string;
  tools?: ReactNode;
  children: ReactNode;
}) {
  const state = useAuth();
  const action = state?.loginConfigured
    ? { label: POSTS.signIn, onClick: () => openSheet('sign-in') }
    : undefined;
  return (
    <div className={styles.screen}>
      <header className={styles.head}>
        <h1>{title}</h1>
        {state?.signedIn && tools}
      </header>
      {state?.signedIn && children}
      {state && !state.signedIn && (
        <PanelState
          kind="empty"
          icon={<LogIn size={22} />}
          title={POSTS.signedOut}
          text={POSTS.signedOutNext}
          action={action}
        />
      )}
    </div>
  );
}

export const Offline = ({ onRetry }: { onRetry(): void }) => (
  <PanelState
    kind="failed"
    title={POSTS.offline}
    text={POSTS.offlineNext}
    action={{ label: POSTS.retry, onClick: onRetry }}
  />
);

export function ToneLine({ tone, children }: { tone: JobTone; children: ReactNode }) {
  const Icon = tone === 'busy' ? Spinner : TONE_ICONS[tone];
  return (
    <span className={styles.tone} data-tone={tone}>
      <Icon size={14} />
      {children}
    </span>
  );
}

export function PostLink({ job }: { job: SocialJob | null }) {
  const url = job?.status === 'done' ? job.resultUrl : null;
  return url?.startsWith('https://') ? <OpenPostButton url={url} /> : null;
}

export function OpenPostButton({ url }: { url: string }) {
  const [isFailed, setFailed] = useState(false);
  return (
    <>
      <Button
        kind="quiet"
        icon={<ExternalLink size={14} />}
        onClick={async () => setFailed(!(await openLink(url)))}
      >
        {POSTS.open}
      </Button>
      {isFailed && <OutcomeLine outcome={{ text: POSTS.notOpened, failed: true }} />}
    </>
  );
}

interface CancelPostProps {
  job: SocialJob;
  off?: string | false;
  onCancel(): Promise<unknown>;
}

export function CancelPostButton({ job: { id }, off, onCancel }: CancelPostProps) {
  const [armed, setArmed] = useArmed(`[data-cancel="${CSS.escape(id)}"]`);
  const [isBusy, setBusy] = useState(false);
  const press = async () => {
    if (!armed) return setArmed(id);
    setBusy(true);
    await onCancel();
    setBusy(false);
  };
  return (
    <Button kind="quiet" data-cancel={id} off={off} busy={isBusy} onClick={press}>
      {armed ? CANCEL.armed : CANCEL.label}
    </Button>
  );
}

interface HandUploadProps {
  platform: SocialPlatform;
  job: SocialJob | null;
  texts: PostTexts;
  off?: string | false;
  /** For a post that isn't in the ledger. */
  filePath?: string;
  onOutcome(outcome: Outcome): void;
}

/** Lets the user upload by hand. If a job is still waiting, it is cancelled first, after a second press. */
export function HandUploadButton({ platform, job, texts, off, filePath, onOutcome }: HandUploadProps) {
  const [armed, setArmed] = useArmed('[data-hand-upload]');
  const [isBusy, setBusy] = useState(false);
  const isRunning = useRef(false);
  const waiting = job?.status === 'queued' ? job : null;

  async function upload(): Promise<Outcome> {
    if (waiting) {
      const answer = await qxDesktop!.shorts.social.jobs({ cancelId: waiting.id }).catch(() => null);
      if (!answer?.ok) return { text: answer?.status === 409 ? HAND.started : HAND.failed, failed: true };
      keepJob({ ...waiting, status: 'canceled' });
    }
    const text = await navigator.clipboard.writeText(handTextFor(platform, texts)).then(
      () => HAND.copied,
      () => HAND.notCopied,
    );
    // The job's id lets the core note that the user has taken over the post.
    const { social, showOutput } = qxDesktop!.shorts;
    const shown = job && (await social.reveal({ jobId: job.id }).catch(() => null));
    if (!shown?.ok && filePath) await showOutput(filePath).catch(() => {});
    return (await openLink(UPLOAD_PAGES[platform])) ? { text } : { text: POSTS.notOpened, failed: true };
  }

  async function press() {
    if (isRunning.current || (waiting && !canTakeBack(waiting, Date.now()))) return;
    if (waiting && !armed) return setArmed(waiting.id);
    isRunning.current = true;
    setArmed(null);
    setBusy(true);
    onOutcome(await upload());
    void refreshPosts();
    isRunning.current = false;
    setBusy(false);
  }

  return (
    <Button
      data-hand-upload
      kind={armed ? 'danger' : 'quiet'}
      title={HAND.help}
      off={off}
      busy={isBusy}
      onClick={press}
    >
      {armed ? HAND.armed : HAND.label}
    </Button>
  );
}
