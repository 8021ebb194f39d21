import { type MouseEvent, useEffect, useMemo, useState } from 'react';
import type { Privacy } from '#shared/social.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { openSheet } from '#ui/account/sheets.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { timing } from '#ui/editor/timing/timing.ts';
import { refreshAccounts, useSocialAccounts } from '#ui/features/connections/social-accounts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { usePosts, useSendGuard } from '#ui/features/posts/post-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { go } from '#ui/places/place.ts';
import { DraftChoices } from './draft-choices.tsx';
import { DraftClipRow } from './draft-clip-row.tsx';
import {
  canPrepare,
  type DraftBlock,
  draftPublishGate,
  exportNeeds,
  hasOutsideMaterial,
  usableAccounts,
} from './draft-gate.ts';
import { type DraftSchedule, draftPublishSlots, postOf } from './draft-publish.ts';
import { earlierPosts } from './earlier-posts.ts';
import { BLOCKS, ROW_REASONS, SHEET } from './ko-sheet.ts';
import styles from './sheet.module.css';
import { scheduleClips, stopScheduling } from './sheet-actions.ts';
import { draftClipsOf, useCoreFacts } from './sheet-facts.ts';
import { NO_RUN, sheetRun } from './sheet-store.ts';

const CONNECT = { label: SHEET.connect, run: () => go({ screen: 'connections' }) };
/** Links to other screens for problems that can't be solved in the sheet. */
const WAYS_OUT: Partial<Record<DraftBlock, { label: string; run(): unknown }>> = {
  loggedIn: { label: SHEET.signIn, run: () => openSheet('sign-in') },
  offline: { label: SHEET.reload, run: refreshAccounts },
  accounts: CONNECT,
  tiktokOnly: CONNECT,
  tooLong: CONNECT,
};

/** A finished run is cleared when its sheet closes. Afterwards the library shows what was posted. */
function useRun(projectId: string) {
  useEffect(() => {
    const forget = () => void (sheetRun.get().working.length > 0 || sheetRun.set(NO_RUN));
    if (sheetRun.get().context?.projectId !== projectId) forget();
    return forget;
  }, [projectId]);
  return useStore(sheetRun, (run) => run);
}

export function DraftSheet({ onClose }: { onClose(): void }) {
  const project = useEditor((state) => state.project);
  const clips = useMemo(() => draftClipsOf(project), [project]);
  const run = useRun(project.id);
  const [sent, isRunning] = [run.context, run.working.length > 0];
  const facts = useCoreFacts(project.id, isRunning);
  const { list, isOffline } = useSocialAccounts();
  const { jobs } = usePosts();
  const isSendingElsewhere = useSendGuard() && !isRunning;
  const signedIn = useAuth()?.signedIn === true;

  const [accountId, setAccountId] = useState(sent?.account.id ?? '');
  const [privacy, setPrivacy] = useState<Privacy | null>(sent?.privacy ?? null);
  const [schedule, setSchedule] = useState<DraftSchedule>(sent?.schedule ?? { hour: 18, perDay: 1 });
  const [rights, setRights] = useState(sent !== null);
  const [ticks, setTicks] = useState<Readonly<Record<string, boolean>>>({});
  const [isAsking, setAsking] = useState(false);

  const connected = list?.accounts ?? [];
  const earlier = earlierPosts({ project, facts, jobs, connected, accountId });
  const chosen = clips.filter(({ clipId }) =>
    sent ? sent.clips.some((clip) => clip.clipId === clipId) : (ticks[clipId] ?? !earlier.warningOf(clipId)),
  );
  const clipsOf = (ids: readonly { clipId: string }[]) =>
    project.clips.filter(({ id }) => ids.some(({ clipId }) => clipId === id));
  const accounts = usableAccounts(connected, Math.max(0, ...chosen.map((clip) => clip.durationSeconds)));
  const account = accounts.find(({ id }) => id === accountId) ?? null;
  const isTiming = useStore(timing, () => chosen.some(({ clipId }) => timing.pendingFor(project.id, clipId)));
  const needs = exportNeeds(project, clipsOf(chosen), isTiming);
  // The posts get the times that are shown, even if midnight has passed since.
  const clock = useNow(10_000);
  const now = sent?.now ?? clock;
  const slots = draftPublishSlots(chosen, now, schedule).slice(
    0,
    sent || !signedIn ? undefined : facts?.day.left,
  );
  const gate = draftPublishGate({
    signedIn,
    connected: list?.accounts ?? null,
    isOffline,
    accounts,
    day: facts?.day ?? null,
    posts: chosen.map(postOf),
    needs,
    material: facts && hasOutsideMaterial(project, clipsOf(chosen), facts.files),
    account,
    privacy,
    rights,
  });
  const again = chosen.find(({ clipId }) => earlier.warningOf(clipId));
  const isConfirming = isAsking && again !== undefined && !gate && !sent;

  const send = ({ nativeEvent }: MouseEvent) => {
    if (!account || !privacy) return;
    setAsking(false);
    scheduleClips(nativeEvent, {
      projectId: project.id,
      clips: chosen,
      now,
      schedule,
      account,
      privacy,
    });
  };
  const wayOut = gate && WAYS_OUT[gate.block];

  function footLine(): string {
    if (isRunning) return needs.includes('precision') ? MAKE_TEXTS.waiting : SHEET.running;
    // The daily limit also refuses a run when it can't save its count.
    if (run.isCapped) return facts?.day.left ? SHEET.unsaved : ROW_REASONS.cap;
    if (isConfirming) return SHEET.confirm(again.title, earlier.warningOf(again.clipId)!);
    return sent || !gate ? '' : gate.why;
  }

  function buttons() {
    const scheduled = Object.values(run.rows).find((row) => row.state === 'scheduled');
    if (sent)
      return (
        <>
          {isRunning && (
            <Button busy={run.isStopping} onClick={stopScheduling}>
              {SHEET.stop}
            </Button>
          )}
          <Button onClick={onClose}>{SHEET.close}</Button>
          <Button
            kind="main"
            busy={isRunning}
            onClick={() => go({ screen: 'schedule', id: scheduled?.jobId })}
          >
            {SHEET.calendar}
          </Button>
        </>
      );
    // The confirm button replaces the first one at another position, so that a double-click doesn't confirm by
    // accident.
    if (isConfirming)
      return (
        <>
          <Button key="confirmed" kind="danger" onClick={send}>
            {SHEET.confirmed}
          </Button>
          <Button className={styles.last} onClick={() => setAsking(false)}>
            {SHEET.back}
          </Button>
        </>
      );
    if (wayOut)
      return (
        <Button kind="main" onClick={wayOut.run}>
          {wayOut.label}
        </Button>
      );
    return (
      <Button
        className={styles.last}
        kind="main"
        off={gate?.why ?? (isSendingElsewhere ? POSTS.sendingOther : undefined)}
        onClick={again ? () => setAsking(true) : send}
      >
        {SHEET.start(slots.length)}
      </Button>
    );
  }

  return (
    <Dialog title={SHEET.title} onClose={onClose}>
      <div className={styles.sheet}>
        <p>{SHEET.lead}</p>
        <ul className={styles.clips}>
          {clips.map((clip) => {
            const { clipId } = clip;
            const own = exportNeeds(project, clipsOf([clip]));
            const at = slots.find((slot) => slot.clipId === clipId)?.at;
            const isChosen = chosen.includes(clip);
            return (
              <DraftClipRow
                key={clipId}
                clip={clip}
                isChosen={isChosen}
                onChoose={sent ? undefined : (on) => setTicks({ ...ticks, [clipId]: on })}
                at={at}
                warning={earlier.warningOf(clipId) ?? (isChosen && !at ? SHEET.overCap : null)}
                sentSince={sent && (facts ? earlier.lineOf(clipId, sent.now) : BLOCKS.waiting)}
                marks={earlier.marksOf(clipId)}
                problem={own.includes('translate') ? BLOCKS.prep : null}
              />
            );
          })}
        </ul>
        <fieldset className={styles.choices} disabled={sent !== null}>
          <DraftChoices
            accounts={accounts}
            account={account}
            privacy={privacy}
            schedule={schedule}
            onAccount={(id) => {
              setAccountId(id);
              setPrivacy(null);
              setAsking(false);
            }}
            onPrivacy={setPrivacy}
            onSchedule={setSchedule}
          />
          <Check checked={rights} onChange={setRights}>
            {SHEET.rights}
          </Check>
          <small>
            {signedIn && facts && !isRunning && facts.day.left > 0 && (
              <span>{SHEET.left(facts.day.left)}</span>
            )}
            {chosen.some(({ credit }) => credit) && <span>{SHEET.credit}</span>}
            {!sent && needs.includes('precision') && <span>{MAKE_TEXTS.waiting}</span>}
            {!sent && canPrepare(needs) && <span>{SHEET.prepares}</span>}
          </small>
        </fieldset>
        <footer>
          <span role="status" data-warns={isConfirming || run.isCapped || undefined}>
            {footLine()}
          </span>
          {buttons()}
        </footer>
      </div>
    </Dialog>
  );
}
