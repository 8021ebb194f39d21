import { Sparkles } from 'lucide-react';
import { type ReactNode, useEffect, useMemo } from 'react';
import { sentencesIn, storedSession } from '#editing/proposals/asking/ask.ts';
import { isTextSession } from '#editing/proposals/text-session.ts';
import type { Project } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { auth, useAuth } from '#ui/account/auth-store.ts';
import { isAutoRecommendOn, isLongProject } from '#ui/editor/controls/auto-recommend.ts';
import { type Howto, rememberChoices } from '#ui/editor/films/remembered-choices.ts';
import { dictGraft, takeGraft } from '#ui/editor/lines/dict-graft.ts';
import { FlowBar } from '#ui/features/intake/flow-bar.tsx';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { LongCutForm, LongCutProgress } from '#ui/features/longform/long-cut-form.tsx';
import { useLongCut } from '#ui/features/longform/long-cut-run.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { areComing } from '#ui/kit/state/kept-answers.ts';
import { writeKept } from '#ui/kit/state/page-storage.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { RecommendBand } from '../cards/recommend-band.tsx';
import { ASK, MAKE, PICK, RUN } from '../ko-pick.ts';
import screen from '../pick.module.css';
import { ownClipCommands, proposalsOf, wholeClipCommands } from '../pick.ts';
import { PickScreen, type PickScreenProps } from '../pick-screen.tsx';
import { askOf, firstAsk, rememberAsk, useOffers } from './ask-choices.ts';
import { AskForm } from './ask-form.tsx';
import { AUTO_ASK_KEYS, appAutoAsk } from './auto-ask.ts';
import styles from './flow.module.css';
import { flowOf, setFlow, toldOf, useFlow } from './flow-store.ts';
import { MakeChoices } from './make-choices.tsx';
import { askScenes, cancelRecommend, runRecommend } from './recommend-run.ts';

type RecommendFlowProps = Pick<PickScreenProps, 'project' | 'onClips' | 'onHome' | 'onResume'>;

const hasSpeech = ({ transcript }: Project) => Boolean(transcript?.sentences.length);

/** Starts with the cards when the server can't be asked, or when there are cards already. */
function firstView(project: Project): 'cards' | Howto {
  const { state } = auth.get();
  if (!hasSpeech(project)) return 'cards';
  if (isLongProject(project.id) && project.clips.length === 0) return 'long';
  return state?.signedIn && state.recommendConfigured && !storedSession(project) && project.clips.length === 0
    ? 'ai'
    : 'cards';
}

const runningAsk = (projectId: string) =>
  jobs
    .get()
    .rows.find(
      (row) =>
        row.projectId === projectId &&
        row.kind === 'recommend' &&
        row.endedAt === null &&
        row.phase !== 'more',
    );

function flowAutoAsk(project: Project): boolean {
  const { id, source } = project;
  return appAutoAsk({
    projectId: id,
    fingerprint: source?.fingerprint ?? '',
    on: isAutoRecommendOn(),
    autoDraft: runningAsk(id) !== undefined,
    signedIn: auth.get().state?.signedIn === true,
    canCall: firstView(project) === 'ai',
  });
}

const LOOK_MS = 3000;

/** Leads from a transcript to clips: choosing their kind, waiting for the server, and its cards. */
export function RecommendFlow(props: RecommendFlowProps) {
  const { project, onClips, onHome, onResume } = props;
  const { id, source } = project;
  const flow = useFlow(id);
  const offers = useOffers();
  const long = useLongCut(project, onClips);
  const hasServer = useAuth()?.recommendConfigured === true;
  const session = useMemo(() => proposalsOf(project), [project]);
  const elsewhere = useStore(jobs, () => runningAsk(id));
  useEffect(() => {
    async function look() {
      const now = await areComing('recommend', id);
      const { busy, areComing: were } = flowOf(id);
      if (!busy && now !== were)
        setFlow(id, { areComing: now, ...(were && { outcome: { text: RUN.lost, failed: true } }) });
    }
    void look();
    const timer = setInterval(look, LOOK_MS);
    return () => clearInterval(timer);
  }, [id]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: only on arrival
  useEffect(() => {
    const { view, busy } = flowOf(id);
    // After its clips were made, the form is closed.
    if (view !== null && (busy || long.run || project.clips.length === 0)) return;
    setFlow(id, { view: firstView(project) });
    if (flowAutoAsk(project)) void runRecommend(project, askOf(project, null), { unbidden: true });
  }, []);

  const hasGraft = useStore(dictGraft, ({ hearing }) => Boolean(hearing?.grafted));
  const isAsking = Boolean(flow.busy || long.run || elsewhere);
  useEffect(() => void (hasGraft && !isAsking && takeGraft()), [hasGraft, isAsking]);

  const frame = (body: ReactNode, foot?: ReactNode) => (
    <div className={screen.screen}>
      <FlowBar project={project} at={2} long={flow.view === 'long'} onHome={onHome} />
      <main className={styles.body}>{body}</main>
      {foot && <footer className={screen.foot}>{foot}</footer>}
    </div>
  );
  const leadTo = (view: 'cards' | Howto) =>
    setFlow(id, { view, outcome: null, ...(view === 'cards' && { hasUnseen: false }) });

  if (flow.view === null || !source) return frame(null);
  if (long.run) return frame(<LongCutProgress project={project} long={long} />);
  if (flow.busy === 'ask' || elsewhere) {
    const startedAt = elsewhere?.startedAt ?? flow.startedAt;
    return frame(
      <Wait project={project} startedAt={startedAt} onCancel={() => cancelRecommend(id, false)} />,
    );
  }
  if (flow.view === 'cards') {
    const onAsk = hasSpeech(project) ? () => leadTo(hasServer ? 'ai' : 'long') : undefined;
    return <PickScreen {...props} session={session} offers={offers} hasServer={hasServer} onAsk={onAsk} />;
  }

  const [way, told] = [flow.view, toldOf(flow)];
  const ask = flow.draft ?? firstAsk(project, session);
  const STARTS: Record<Howto, () => unknown> = {
    ai() {
      rememberAsk(project, ask);
      void askScenes(project, ask);
    },
    long: long.start,
    whole: () => onClips(wholeClipCommands(project)),
    hand: () => onClips(ownClipCommands(project)),
  };
  const start = () => {
    rememberChoices({ howto: way });
    if (way !== 'ai') writeKept(AUTO_ASK_KEYS.ownPath(id), 1);
    STARTS[way]();
  };
  const off =
    way === 'ai' &&
    (flow.busy ? RUN.busy : sentencesIn(project.transcript!, ask.range).length === 0 && ASK.noSpeech);
  return frame(
    <>
      <h1>{MAKE.title}</h1>
      <MakeChoices
        ways={hasServer ? ['ai', 'long', 'whole', 'hand'] : ['long', 'whole', 'hand']}
        way={way}
        longUsesAi={long.usesAi}
        onChange={leadTo}
      />
      <p>{MAKE.ways[way].help}</p>
      {way === 'ai' && (
        <AskForm project={project} ask={ask} offers={offers} onChange={(draft) => setFlow(id, { draft })} />
      )}
      {way === 'long' && <LongCutForm project={project} long={long} />}
    </>,
    <>
      <span>{told ? <OutcomeLine outcome={told} /> : way === 'long' ? long.summary : off}</span>
      {onResume && (
        <Button kind="quiet" size="large" onClick={onResume}>
          {PICK.resume}
        </Button>
      )}
      <Button size="large" onClick={() => leadTo('cards')}>
        {session && isTextSession(session) ? ASK.textScenes : ASK.cards}
      </Button>
      <Button kind="main" size="large" off={off} onClick={start}>
        {MAKE.ways[way].go}
      </Button>
    </>,
  );
}

function Wait({
  project,
  startedAt,
  onCancel,
}: {
  project: Project;
  startedAt: number;
  onCancel: () => void;
}) {
  const now = useNow(1000);
  return (
    <section className={styles.wait} role="status">
      <Sparkles size={28} />
      <h1>{RUN.waiting}</h1>
      <p>{RUN.leave}</p>
      <RecommendBand source={project.source!} sentences={project.transcript!.sentences} lit />
      <ProgressBar percent={null} label={RUN.waiting} />
      <p className="figures">{clockText(Math.max(0, now - startedAt) / 1000)}</p>
      <Button onClick={onCancel}>{RUN.cancel}</Button>
    </section>
  );
}
