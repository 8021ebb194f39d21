import { Link2 } from 'lucide-react';
import { useState } from 'react';
import { PASSWORD_MAX, PASSWORD_MIN } from '#channel/share/share-records.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { CopyButton } from '#ui/kit/controls/copy-button.tsx';
import { FieldRow, Segmented, Switch, TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { LINKS } from './ko-review-links.ts';
import styles from './links.module.css';
import { createReviewLink, forgetOutcome, links, liveLinkOf } from './links-store.ts';

const DAYS_KEY = 'qx.review-link.days';
const USUAL_DAYS = 7;

const readFeatures = () => qxDesktop!.shorts.share.features().catch(() => ({ share: null }));

export function RowLink({ item }: { item: LibraryItem }) {
  const [isOpen, setOpen] = useState(false);
  const link = useStore(links, (state) => liveLinkOf(state, item));
  const { percent, outcome } = useStore(links, ({ rows }) => rows[item.id]) ?? {};
  const close = () => {
    setOpen(false);
    forgetOutcome(item.id);
  };
  return (
    <>
      {!isOpen && percent !== undefined && <Chip tone="accent">{LINKS.uploading(percent)}</Chip>}
      {!isOpen && outcome?.failed && <Chip tone="fail">{LINKS.notMade}</Chip>}
      <IconButton
        icon={<Link2 size={16} />}
        label={LINKS.rowLabel(item.title)}
        pressed={link !== null}
        off={!link && item.fileState !== 'ok' && LINKS.fileMissing}
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <Dialog title={LINKS.title} wide onClose={close}>
          <p>{LINKS.lead(item.title)}</p>
          <LinkPanel item={item} link={link} />
        </Dialog>
      )}
    </>
  );
}

function LinkPanel({ item, link }: { item: LibraryItem; link: ReturnType<typeof liveLinkOf> }) {
  const [features] = useAnswer(readFeatures);
  const [wantsAnother, setWantsAnother] = useState(false);
  const { percent, outcome = null } = useStore(links, ({ rows }) => rows[item.id]) ?? {};
  if (link && !wantsAnother && percent === undefined) {
    return (
      <div className={styles.form}>
        <LinkAddress url={link.url} isMain />
        <OutcomeLine outcome={outcome} />
        <div className={styles.line}>
          <span>{LINKS.until(link.expiresAt)}</span>
          <Button
            kind="quiet"
            off={item.fileState !== 'ok' && LINKS.fileMissing}
            onClick={() => {
              forgetOutcome(item.id);
              setWantsAnother(true);
            }}
          >
            {LINKS.another}
          </Button>
        </div>
      </div>
    );
  }
  if (!features) return <PanelState kind="loading" title={LINKS.loading} />;
  if (!features.share) return <PanelState kind="off" title={LINKS.soon} text={LINKS.soonNext} />;
  return <LinkForm libraryId={item.id} periods={features.share.days} onMade={() => setWantsAnother(false)} />;
}

export function LinkAddress({ url, isMain }: { url: string; isMain?: true }) {
  return (
    <div className={styles.line}>
      <TextField label={LINKS.address} value={url} readOnly onChange={() => {}} />
      <CopyButton kind={isMain ? 'main' : 'plain'} text={url}>
        {LINKS.copy}
      </CopyButton>
    </div>
  );
}

export function SwitchRow(props: Parameters<typeof Switch>[0]) {
  return (
    <FieldRow label={props.label}>
      <Switch {...props} />
    </FieldRow>
  );
}

function LinkForm({ libraryId, periods, onMade }: { libraryId: string; periods: number[]; onMade(): void }) {
  const { percent, outcome = null } = useStore(links, ({ rows }) => rows[libraryId]) ?? {};
  const [days, setDays] = useState(
    () => periods.find((each) => each === (readKept(DAYS_KEY) ?? USUAL_DAYS)) ?? periods[0]!,
  );
  const [hasPassword, setHasPassword] = useState(false);
  const [typed, setTyped] = useState('');
  const [isShort, setShort] = useState(false);
  const [allowDownload, setAllowDownload] = useState(false);
  const [allowComments, setAllowComments] = useState(true);
  const disabled = percent !== undefined;

  const create = async () => {
    // An empty password would create an open link that the user believes to be protected.
    const tooShort = hasPassword && typed.length < PASSWORD_MIN;
    setShort(tooShort);
    if (tooShort) return;
    writeKept(DAYS_KEY, days);
    const password = hasPassword ? typed : undefined;
    if (await createReviewLink(libraryId, { days, password, allowDownload, allowComments })) onMade();
  };

  return (
    <div className={styles.form}>
      <FieldRow label={LINKS.period}>
        <Segmented
          label={LINKS.period}
          value={String(days)}
          choices={periods.map((each) => ({ value: String(each), label: LINKS.days(each) }))}
          disabled={disabled}
          onChange={(value) => setDays(Number(value))}
        />
      </FieldRow>
      <SwitchRow label={LINKS.usePassword} on={hasPassword} disabled={disabled} onToggle={setHasPassword} />
      {hasPassword && (
        <TextField
          label={LINKS.password}
          type="password"
          placeholder={LINKS.passwordHint}
          maxLength={PASSWORD_MAX}
          value={typed}
          wrong={isShort}
          disabled={disabled}
          onChange={setTyped}
        />
      )}
      <SwitchRow label={LINKS.download} on={allowDownload} disabled={disabled} onToggle={setAllowDownload} />
      <SwitchRow label={LINKS.comments} on={allowComments} disabled={disabled} onToggle={setAllowComments} />
      <OutcomeLine outcome={isShort ? { text: LINKS.shortPassword, failed: true } : outcome} />
      {disabled && <ProgressBar percent={percent || null} label={LINKS.title} />}
      <div className={styles.line}>
        <span className="figures">
          {disabled && `${percent ? LINKS.uploading(percent) : LINKS.preparing} · ${LINKS.keepOpen}`}
        </span>
        {disabled ? (
          <Button key="cancel" onClick={() => qxDesktop!.shorts.share.cancel()}>
            {LINKS.cancel}
          </Button>
        ) : (
          <Button key="create" kind="main" onClick={create}>
            {LINKS.create}
          </Button>
        )}
      </div>
    </div>
  );
}
