import { CircleSlash2, Undo2 } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import { aiMake, readAiFeatures } from '#ui/features/ai-make/ai-store.ts';
import { projectList } from '#ui/features/home/home-store.ts';
import { takeHandedOver } from '#ui/features/intake/other-source.ts';
import { useListeningEnds } from '#ui/features/sound/listening.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { backToEarlierScript, page } from '../flow/page-state.ts';
import { dropFiles, readInputLink } from '../flow/read-input.ts';
import { runs } from '../flow/run-state.ts';
import { PAGE, PLAN } from '../ko-scratch.ts';
import { InputSection } from './input-section.tsx';
import { PlanSection } from './plan-section.tsx';
import { ResultSection } from './result-section.tsx';
import { RunSection } from './run-section.tsx';
import styles from './scratch.module.css';
import { SettingsSection } from './settings-section.tsx';

export function ScratchPage() {
  useEffect(() => {
    const given = takeHandedOver();
    if (given) void ('link' in given ? readInputLink(given.link) : dropFiles(given.files));
  }, []);
  useEffect(() => void readAiFeatures(), []);
  useEffect(() => void projectList.refresh(), []);
  useListeningEnds();
  const isOff = useStore(aiMake, ({ features }) => features !== null && !features.on.includes('scratch'));
  const hasServer = useStore(mayHaveServer, (has) => has);
  const script = useStore(page, (state) => state.script);
  const hasEarlier = useStore(page, ({ earlierScripts }) => earlierScripts.length > 0);
  const isRunning = useStore(runs, ({ progress }) => progress !== null);
  const film = useStore(runs, (state) => state.made);
  // A price in it may have been corrected since.
  const name = useStore(projectList, ({ rows }) => rows?.find(({ id }) => id === film?.projectId)?.name);
  const made = film && { ...film, title: name ?? film.title };
  const result = useRef<HTMLElement>(null);
  const header = (
    <header>
      <h1>{PAGE.title}</h1>
      <p>{hasServer ? PAGE.hint : PAGE.noServer}</p>
    </header>
  );
  if (!hasServer) return <div className={styles.page}>{header}</div>;
  return (
    <div className={styles.page}>
      {header}
      {isOff && (
        <div className={styles.banner} role="status">
          <CircleSlash2 size={18} />
          <span>
            <strong>{PAGE.off.why}</strong>
            {PAGE.off.next}
          </span>
          <Button onClick={() => void readAiFeatures()}>{PAGE.checkAgain}</Button>
        </div>
      )}
      {made && (
        <div className={styles.banner}>
          <span>{PAGE.lastMade(made.title)}</span>
          <Button onClick={() => result.current?.scrollIntoView()}>{PAGE.toResult}</Button>
        </div>
      )}
      <InputSection />
      <SettingsSection whyOff={isOff && PAGE.off.why} />
      {script && !isRunning && <PlanSection script={script} />}
      {!script && !isRunning && hasEarlier && (
        <div className={styles.actions}>
          <Button kind="quiet" icon={<Undo2 size={15} />} onClick={backToEarlierScript}>
            {PLAN.earlier}
          </Button>
        </div>
      )}
      <RunSection />
      {made && <ResultSection ref={result} made={made} />}
    </div>
  );
}
