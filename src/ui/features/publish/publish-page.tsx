import { Send } from 'lucide-react';
import { useEffect } from 'react';
import { addDays, fieldTime } from '#channel/publish/rules/calendar-days.ts';
import { PLATFORM_LIMITS } from '#channel/publish/rules/platform-fit.ts';
import { dayOfPost } from '#channel/publish/rules/publish-seen.ts';
import { tiktokAuditBlock } from '#channel/publish/rules/tiktok-review.ts';
import {
  batchFit,
  batchPayloads,
  type PublishForm,
  postTimes,
  type Spread,
  uploadBlock,
} from '#channel/publish/rules/upload-form.ts';
import { namesOldNumber } from '#exports/library/old-numbers.ts';
import { MAX_UPLOAD_BYTES, PLATFORM_NAMES, PRIVACIES } from '#shared/social.ts';
import { refreshAccounts, useSocialAccounts } from '#ui/features/connections/social-accounts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { Offline, SignedInScreen, ToneLine } from '#ui/features/posts/post-parts.tsx';
import { posts, useSendGuard } from '#ui/features/posts/post-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { FieldRow, Segmented, Select, Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { Check, OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { go } from '#ui/places/place.ts';
import { AccountChips, accountBlock, marksFor } from './account-chips.tsx';
import { EndScreen, SendingLine } from './end-screen.tsx';
import { changeForm, fillEmptyTexts } from './form-actions.ts';
import { BLOCKS, PUBLISH } from './ko-publish.ts';
import styles from './publish.module.css';
import { publishNow, refreshSeen } from './publish-run.ts';
import { changeSet, type PublishSet, publishing } from './publish-store.ts';
import { PostTextFields } from './text-fields.tsx';
import { TikTokReview } from './tiktok-options.tsx';
import { useCreatorInfo, useFilmFacts, useServerCheck } from './use-page-facts.ts';
import { VideoCard } from './video-card.tsx';

const FIRST_HOUR = 18;
const PRIVACY_CHOICES = PRIVACIES.map((value) => ({ value, label: PUBLISH.privacies[value] }));
const SPREADS = Object.entries(PUBLISH.spreads).map(([value, label]) => ({ value: value as Spread, label }));

const pick = () => go({ screen: 'exports' });
const readStats = async () => {
  const view = await qxDesktop!.shorts.myStats.get();
  return view.ok ? view : null;
};

export function PublishPage() {
  const set = useStore(publishing, (state) => state.set);
  const action = { label: PUBLISH.pick, onClick: pick };
  return (
    <SignedInScreen title={PUBLISH.title} tools={set && <Button onClick={pick}>{PUBLISH.pickOthers}</Button>}>
      {!set && (
        <PanelState
          kind="empty"
          icon={<Send size={22} />}
          title={PUBLISH.empty}
          text={PUBLISH.emptyNext}
          action={action}
        />
      )}
      {set?.results && <EndScreen sent={set.results} note={set.note} />}
      {set && !set.results && <Form key={set.id} set={set} />}
    </SignedInScreen>
  );
}

function Form({ set }: { set: PublishSet }) {
  const { items, form, chosen, marks, disclose } = set;
  const isSending = useStore(publishing, ({ sending }) => sending !== null);
  const isReadingMarks = useStore(publishing, (state) => state.isReadingMarks);
  const waits = useSendGuard() && POSTS.sendingOther;
  const jobs = useStore(posts, (all) => all.jobs);
  const now = useNow(10_000);
  const { list, isOffline, connected } = useSocialAccounts();
  const server = useServerCheck();
  const [creator, readCreator] = useCreatorInfo(list?.accounts.find(({ platform }) => platform === 'tiktok'));
  const facts = useFilmFacts(items.map(({ row }) => row));
  const [stats] = useAnswer(readStats);

  useEffect(() => {
    void refreshSeen();
    void fillEmptyTexts(publishing.get().set!);
  }, []);
  // Initially selects only accounts to which none of the videos was posted, according to the ledger.
  useEffect(() => {
    if (chosen || !list || !marks) return;
    const fresh = list.accounts.filter(
      (account) => !set.areMarksBroken && marksFor(set, account).length === 0,
    );
    changeSet({ chosen: fresh.map(({ id }) => id) });
  });
  useEffect(() => {
    const latest = publishing.get().set!;
    if (!connected || !latest.chosen || marksFor(latest, connected).length > 0) return;
    changeSet({ chosen: [...new Set([...latest.chosen, connected.id])] });
  }, [connected]);

  const accounts = (chosen ?? [])
    .flatMap((chosenId) => list?.accounts.find(({ id }) => id === chosenId) ?? [])
    .filter((account) => !accountBlock(account, creator));
  const platforms = [...new Set(accounts.map(({ platform }) => platform))];
  const videos = items.map(({ row, title, description, tagText, creditsOff }, index) => {
    const { credits = [], chapters } = facts?.[index] ?? {};
    const credit = credits.filter((line) => !creditsOff?.includes(line)).join('\n');
    return { filePath: row.path, title, description, tagText, credit, chapters };
  });
  const fits = batchFit(platforms, videos, form);
  const tiktokInfo = creator?.kind === 'ok' ? creator.info : null;
  const hasReview = platforms.includes('tiktok');
  const maxSeconds = Math.min(
    ...platforms.map(
      (platform) =>
        (platform === 'tiktok' ? tiktokInfo?.maxSeconds : PLATFORM_LIMITS[platform].seconds) ?? Infinity,
    ),
  );
  const formFacts = {
    // Credits and chapters are loaded together with the other facts.
    serverCheck: server.check === 'done' && (!facts || isReadingMarks) ? 'loading' : server.check,
    hasAccount: accounts.length > 0,
    hasTitles: videos.every(({ title }) => title.trim()),
    tooLong: items.some(({ row }) => row.size > MAX_UPLOAD_BYTES || (row.durationSeconds ?? 0) > maxSeconds),
    textOver: fits.some(({ level }) => level === 'over'),
    tiktokBlock: tiktokAuditBlock({ audit: hasReview, state: creator, options: form.tiktok, disclose }),
  } as const;
  const block = uploadBlock(form, formFacts, now);
  const earlier = accounts.flatMap((account) => {
    const mark = marksFor(set, account).at(-1);
    return mark ? `${dayOfPost(mark, jobs)} ${PLATFORM_NAMES[account.platform]}` : [];
  });
  const sentTitles = items
    .filter(({ row: { path } }) =>
      accounts.some(
        (account) => marksFor({ ...set, marks: { [path]: marks?.[path] ?? [] } }, account).length > 0,
      ),
    )
    .map(({ title }) => title);
  const which = items.length > 1 ? PUBLISH.whichOnes(sentTitles) : '';
  const why = waits || (block && BLOCKS[block]);
  const times = postTimes(form, items.length);
  const readAgain = () => Promise.all([refreshAccounts(), server.checkAgain(), refreshSeen()]);
  const sends = batchPayloads(videos, form, accounts, tiktokInfo);
  const isOldText = sends.some(({ payload }) =>
    namesOldNumber(payload, set.oldNumbers[payload.filePath] ?? []),
  );
  const send = () => {
    if (!uploadBlock(form, formFacts, Date.now())) void publishNow(sends);
  };

  return (
    <div className={styles.layout}>
      <div className={styles.column} inert={isSending}>
        <ul className={styles.column}>
          {items.map((item, index) => (
            <VideoCard
              key={item.row.id}
              item={item}
              index={index}
              facts={facts?.[index]}
              stats={stats}
              time={times[index]}
            />
          ))}
        </ul>
        <PostTextFields set={set} fits={fits} />
      </div>
      <div className={styles.side}>
        <div className={styles.column} inert={isSending}>
          {list && <AccountChips set={set} list={list} creator={creator} />}
          {!list && isOffline && <Offline onRetry={readAgain} />}
          {hasReview && <TikTokReview set={set} state={creator} onRetry={readCreator} />}
          <WhenAndWho form={form} isMany={items.length > 1} />
        </div>
        <div className={styles.send}>
          <SendingLine />
          {!isSending && (
            <>
              <OutcomeLine outcome={set.note ? { text: set.note, failed: true } : null} />
              {isOldText && <ToneLine tone="plain">{POSTS.oldText}</ToneLine>}
              <Check checked={form.agreed} onChange={(agreed) => changeForm({ agreed })}>
                {earlier.length > 0 ? PUBLISH.agreeAgain(which + earlier.join(', ')) : PUBLISH.agree}
              </Check>
              <Button data-send kind="main" size="large" off={why} onClick={send}>
                {form.later ? PUBLISH.schedule : PUBLISH.send}
              </Button>
              {why && <small>{why}</small>}
              {block === 'server-unknown' && list && <Button onClick={readAgain}>{POSTS.retry}</Button>}
            </>
          )}
        </div>
      </div>
    </div>
  );
}

function WhenAndWho({ form, isMany }: { form: PublishForm; isMany: boolean }) {
  const setLater = (later: boolean) => {
    const tomorrow = addDays(new Date(), 1);
    tomorrow.setHours(FIRST_HOUR, 0);
    changeForm({ later, scheduledAt: form.scheduledAt || fieldTime(tomorrow) });
  };
  return (
    <section className={styles.card}>
      <Segmented
        label={PUBLISH.privacy}
        value={form.privacy}
        choices={PRIVACY_CHOICES}
        onChange={(privacy) => changeForm({ privacy })}
      />
      <FieldRow label={PUBLISH.later}>
        <Switch label={PUBLISH.later} on={form.later} onToggle={setLater} />
      </FieldRow>
      {form.later && (
        <TextField
          type="datetime-local"
          // Otherwise the field takes years of six digits.
          max="9999-12-31T23:59"
          label={PUBLISH.time}
          value={form.scheduledAt}
          onChange={(scheduledAt) => changeForm({ scheduledAt })}
        />
      )}
      {form.later && isMany && (
        <Select
          label={PUBLISH.spread}
          value={form.spread}
          choices={SPREADS}
          onChange={(spread) => changeForm({ spread })}
        />
      )}
    </section>
  );
}
