import { useEffect, useState } from 'react';
import type { LibraryItem } from '#exports/library/requests.ts';
import { failed } from '#shared/answer.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Toast, type ToastProps } from '#ui/kit/popups/popup.tsx';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { SHARE } from './ko-sermon.ts';
import styles from './sermon.module.css';

const DONE_MS = 6000;

/** Makes a smaller copy of a finished video and shows it in its folder. */
export function ShareCopyButton({ filePath }: { filePath: string }) {
  const [isBusy, setBusy] = useState(false);
  const [told, setTold] = useState<ToastProps | null>(null);
  useEffect(() => {
    if (!told || told.tone) return;
    const timer = setTimeout(setTold, DONE_MS, null);
    return () => clearTimeout(timer);
  }, [told]);

  async function make() {
    setBusy(true);
    setTold(null);
    const answer = await qxDesktop!.church!.shareCopy({ filePath }).catch(() => failed('failed'));
    setBusy(false);
    if (answer.ok) setTold({ text: SHARE.done(sizeText(answer.bytes)) });
    else setTold({ text: churchReasonText(answer.reason, SHARE.failures), tone: 'fail' });
  }
  return (
    <>
      <Button kind="quiet" aria-label={SHARE.make} title={SHARE.about} busy={isBusy} onClick={make}>
        <span className={styles.wide}>{SHARE.make}</span>
        <span className={styles.narrow}>{SHARE.short}</span>
      </Button>
      {told && <Toast {...told} onClose={() => setTold(null)} />}
    </>
  );
}

export function RowShareCopy({ item }: { item: LibraryItem }) {
  return item.fileState === 'ok' ? <ShareCopyButton filePath={item.path} /> : null;
}
