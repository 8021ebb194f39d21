import { useMemo } from 'react';
import { AI_PROMPT_MAX } from '#shared/ai-kinds.ts';
import { playedLength } from '#shared/project/cut-times.ts';
import { useClip, useEditor } from '#ui/editor/editor-store.ts';
import { Button } from '#ui/kit/button.tsx';
import { Chip, PanelSection } from '#ui/kit/panel.tsx';
import { useStore } from '#ui/kit/store.ts';
import styles from './ai-make.module.css';
import { type AiComments, aiMake } from './ai-store.ts';
import { insertAiComment, insertAiResult, insertAllAiComments, pickedCard } from './insert-made.ts';
import { AI_TEXTS } from './ko-ai-make.ts';
import { MadeList } from './made-list.tsx';
import { type ForClip, MakeForm } from './make-form.tsx';

const asPrompt = (text: string) => [...text.replace(/\s+/g, ' ').trim()].slice(0, AI_PROMPT_MAX).join('');

function MadeComments({ comments, isUsed }: AiComments) {
  const replaces = useEditor((state) => pickedCard(state) !== undefined);
  return (
    <PanelSection title={AI_TEXTS.comments} aside={isUsed && <Chip tone="ok">{AI_TEXTS.used}</Chip>}>
      <ul className={styles.list}>
        {comments.map((comment) => (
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
  const language = useEditor(({ project }) => project.transcript?.language);
  const made = useStore(aiMake, (state) => state.comments);
  const forClip = useMemo((): ForClip => {
    const said = clip.segments.flatMap(({ captions }) => captions.filter(({ excluded }) => !excluded));
    const comments = asPrompt(
      [clip.title, ...said.slice(0, AI_PROMPT_MAX).map(({ text }) => text)].join(' '),
    );
    return { projectId, clipId: clip.id, seconds: playedLength(clip), language, suggestions: { comments } };
  }, [clip, projectId, language]);
  return (
    <>
      <div className={styles.tabForm}>
        <MakeForm clip={forClip} />
      </div>
      {made?.clipId === clip.id && <MadeComments {...made} />}
      <PanelSection title={AI_TEXTS.results}>
        <MadeList
          uses={(item) => (
            <Button onClick={() => insertAiResult(item)}>
              {item.kind === 'music' ? AI_TEXTS.asMusic : AI_TEXTS.insert}
            </Button>
          )}
        />
      </PanelSection>
    </>
  );
}
