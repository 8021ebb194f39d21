import { useMemo } from 'react';
import { spokenTextAround } from '#editing/proposals/suggestion-text.ts';
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import { joinedFromPlayed } from '#shared/clocks.ts';
import { cutSpans } from '#shared/project/cuts/cut-times.ts';
import { clipSpeed } from '#shared/project/project-types.ts';
import { useOutputSeconds } from '#ui/editor/films/length-plan.ts';
import { usePlayhead } from '#ui/editor/playing/playhead.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { usesOf } from '#ui/features/library/asset-uses.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Chip, PanelSection } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './ai-make.module.css';
import type { ForClip } from './ai-request.ts';
import { type AiComments, aiMake } from './ai-store.ts';
import { insertAiComment, insertAiResult, insertAllAiComments, pickedCard } from './insert-made.ts';
import { AI_TEXTS } from './ko-ai-make.ts';
import { MadeList } from './made-list.tsx';
import { MakeForm } from './make-form.tsx';

const asPrompt = (text: string) => [...text.replace(/\s+/g, ' ').trim()].slice(0, AI_PROMPT_MAX).join('');

function MadeComments({ comments, earlier = [], isUsed }: AiComments) {
  const replaces = useEditor((state) => pickedCard(state) !== undefined);
  return (
    <PanelSection title={AI_TEXTS.comments} aside={isUsed && <Chip tone="ok">{AI_TEXTS.used}</Chip>}>
      <ul className={styles.list}>
        {[...comments, ...earlier].map((comment) => (
          <li key={comment.nick + comment.text} className={styles.comment}>
            <span>
              {comment.nick && <small>{comment.nick}</small>}
              {comment.text}
            </span>
            <Button kind="quiet" onClick={() => insertAiComment(comment)}>
              {replaces ? AI_TEXTS.replace : AI_TEXTS.put}
            </Button>
          </li>
        ))}
      </ul>
      <Button onClick={() => insertAllAiComments(comments)}>{AI_TEXTS.putAll(comments.length)}</Button>
    </PanelSection>
  );
}

export function AiTab() {
  const clip = useClip();
  const projectId = useEditor(({ project }) => project.id);
  const transcript = useEditor(({ project }) => project.transcript);
  const language = transcript?.language;
  const second = usePlayhead(({ seconds }) => Math.floor(seconds));
  const seconds = useOutputSeconds();
  const made = useStore(aiMake, ({ comments }) => comments[clip.id]);
  // The picture is inserted at the playhead, so its suggested prompt is what is said there.
  const here = useMemo(
    () =>
      transcript
        ? spokenTextAround(transcript, cutSpans(clip), joinedFromPlayed(second, clipSpeed(clip)))
        : '',
    [clip, transcript, second],
  );
  const forClip = useMemo((): ForClip => {
    const said = clip.segments.flatMap(({ captions }) => captions.filter(({ excluded }) => !excluded));
    const comments = asPrompt(
      [clip.title, ...said.slice(0, AI_PROMPT_MAX).map(({ text }) => text)].join(' '),
    );
    const suggestions = { image: here, video: here, comments };
    return { projectId, clipId: clip.id, seconds, language, suggestions };
  }, [clip, projectId, language, here, seconds]);
  return (
    <>
      <div className={styles.tabForm}>
        <MakeForm clip={forClip} />
      </div>
      {made && <MadeComments {...made} />}
      <PanelSection title={AI_TEXTS.results}>
        <MadeList
          uses={(item) => (
            <Button onClick={() => insertAiResult(item)}>
              {usesOf(item)[0] === 'bgm' ? AI_TEXTS.asMusic : AI_TEXTS.insert}
            </Button>
          )}
        />
      </PanelSection>
    </>
  );
}
