import { Search, Sparkles } from 'lucide-react';
import { useEffect } from 'react';
import { type DramaLook, MAX_EPISODES } from '#church/drama/drama-types.ts';
import { clockText } from '#shared/time-text.ts';
import { SERVER } from '#ui/features/church-home/ko-church.ts';
import { useServerLack } from '#ui/features/church-home/server-line.tsx';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ChoiceChip, FormRow } from '#ui/kit/controls/choice-rows.tsx';
import { Select } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { goHome, type Place } from '#ui/places/place.ts';
import styles from './drama.module.css';
import { isEpisodeProject } from './episode-project.ts';
import type { Proposal } from './episodes.ts';
import { dramaReasonText, FORM, LOOKS, SCREEN, STORY_NAMES, secondsText } from './ko-drama.ts';
import {
  chooseNewestSermon,
  chooseSermon,
  dropProposals,
  findStories,
  isMade,
  newDrama,
  startDrama,
  togglePicked,
} from './new-drama-flow.ts';
import { runsStore } from './runs-store.ts';

const readSermons = async () =>
  (await qxDesktop!.project.list()).filter(({ id, sourceUrl }) => sourceUrl && !isEpisodeProject(id));

interface ProposalCardProps {
  proposal: Proposal;
  index: number;
  picked: number[];
  isMade: boolean;
}

function ProposalCard({ proposal, index, picked, isMade }: ProposalCardProps) {
  const { title, scripture, story, segment, pieces, isShortened } = proposal;
  const isPicked = picked.includes(index);
  return (
    <label className={styles.proposal}>
      <input
        type="checkbox"
        aria-label={title}
        checked={isPicked}
        disabled={!isPicked && picked.length >= MAX_EPISODES}
        onChange={() => togglePicked(index)}
      />
      <strong>{title}</strong>
      <span className={styles.facts}>
        {story && <Chip>{STORY_NAMES[story]}</Chip>}
        {isMade && <Chip>{FORM.made}</Chip>}
        {isShortened && <Chip tone="warn">{FORM.shortened}</Chip>}
        {[scripture, `${clockText(pieces[0]!.start)}부터 ${secondsText(segment.seconds)}`]
          .filter(Boolean)
          .join(' · ')}
      </span>
      <span className={styles.excerpt}>{segment.words.map(({ text }) => text).join(' ')}</span>
    </label>
  );
}

function LookRow({ part, look }: { part: keyof DramaLook; look: DramaLook }) {
  const choices: Record<string, { name: string; hint: string }> = LOOKS[part];
  return (
    <FormRow name={FORM[part]}>
      {Object.entries(choices).map(([value, { name }]) => (
        <ChoiceChip
          key={value}
          on={look[part] === value}
          onClick={() => newDrama.set({ look: { ...look, [part]: value } })}
        >
          {name}
        </ChoiceChip>
      ))}
      <p>{choices[look[part]]!.hint}</p>
    </FormRow>
  );
}

export function NewDrama({ place, hasRuns }: { place: Place; hasRuns: boolean }) {
  const [sermons] = useAnswer(readSermons);
  const { projectId, project, clipId, proposals, picked, look, busy, failure } = useStore(
    newDrama,
    (state) => state,
  );
  const runs = useStore(runsStore, (state) => state.runs) ?? [];
  const made = proposals.map((proposal) => isMade(runs, proposal));
  const isHearing = useStore(jobs, ({ rows }) =>
    rows.some((row) => row.kind === 'transcribe' && row.projectId === projectId && row.endedAt === null),
  );
  const willHaveWords = isHearing && failure === 'no-words';
  const trouble = failure && !willHaveWords && dramaReasonText(failure);
  const noServer = useServerLack() === 'none' && SERVER.none(SCREEN.making);

  useEffect(() => {
    if (!sermons?.length) return;
    const last = newDrama.get();
    const isLastUsable = last.project !== null || last.proposals.length > 0;
    const wanted = !place.projectId && isLastUsable ? last : place;
    if (sermons.some(({ id }) => id === wanted.projectId))
      void chooseSermon(wanted.projectId!, wanted.clipId);
    else void chooseNewestSermon(sermons.map(({ id }) => id));
  }, [sermons, place]);

  useEffect(() => {
    const { projectId, clipId, failure } = newDrama.get();
    if (!isHearing && failure === 'no-words') void chooseSermon(projectId, clipId);
  }, [isHearing]);

  if (sermons?.length === 0) {
    return (
      <PanelState
        kind="empty"
        title={FORM.noProject}
        text={FORM.noProjectHint}
        action={{ label: FORM.toHome, onClick: goHome }}
      />
    );
  }
  const clips = (project?.clips ?? []).map(({ id, title }) => ({ value: id, label: FORM.clip(title) }));
  return (
    <section className={styles.form} aria-label={SCREEN.making}>
      <FormRow name={FORM.project}>
        <Select
          label={FORM.project}
          value={projectId}
          choices={(sermons ?? []).map(({ id, name }) => ({ value: id, label: name }))}
          disabled={busy !== null}
          onChange={(id) => chooseSermon(id)}
        />
        <Select
          label={FORM.scope}
          value={clipId}
          choices={[{ value: '', label: FORM.whole }, ...clips]}
          disabled={busy !== null || clips.length === 0}
          onChange={(id) => chooseSermon(projectId, id)}
        />
        <Button
          kind={proposals.length > 0 || hasRuns ? 'plain' : 'main'}
          icon={<Search size={15} />}
          busy={busy === 'finding'}
          off={noServer || (!project && (trouble || (willHaveWords ? FORM.hearing : SCREEN.loading)))}
          onClick={findStories}
        >
          {proposals.length > 0 ? FORM.findOthers : FORM.find}
        </Button>
      </FormRow>
      {willHaveWords && <StatusRow text={FORM.hearing} progress={{ percent: null, label: FORM.hearing }} />}
      {busy === 'finding' && (
        <StatusRow text={FORM.finding} progress={{ percent: null, label: FORM.finding }} />
      )}
      {proposals.length > 0 && (
        <>
          <FormRow name={FORM.stories} note={proposals.length > 1 ? FORM.most(MAX_EPISODES) : undefined}>
            <div className={styles.proposals}>
              {[...proposals.entries()].map(([index, proposal]) => (
                <ProposalCard
                  key={index}
                  proposal={proposal}
                  index={index}
                  picked={picked}
                  isMade={made[index]!}
                />
              ))}
            </div>
          </FormRow>
          <LookRow part="style" look={look} />
          <LookRow part="mode" look={look} />
          <LookRow part="model" look={look} />
          <footer className={styles.line}>
            <p>{picked.some((index) => made[index]) ? FORM.startAgain : FORM.startHint}</p>
            <Button kind="quiet" size="large" onClick={dropProposals}>
              {FORM.cancel}
            </Button>
            <Button
              kind="main"
              size="large"
              icon={<Sparkles size={16} />}
              busy={busy === 'starting'}
              off={picked.length === 0 && FORM.nonePicked}
              onClick={startDrama}
            >
              {FORM.start(picked.length)}
            </Button>
          </footer>
        </>
      )}
      <OutcomeLine outcome={trouble ? { text: trouble, failed: true } : null} />
    </section>
  );
}
