// A video can be heard while its project is closed. Its transcript then waits in the core until the project is opened.
import { readDictionary } from '#editing/script/dictionary-prompt.ts';
import { splitLongSentences } from '#editing/script/transcript-tools.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project } from '#shared/project/project-types.ts';
import { videoToHear } from './preparation.ts';

/** Returns the command that gives a project its waiting transcript, or null. */
export async function heldTranscriptCommand(project: Project): Promise<EditCommand | null> {
  if (project.transcript || !project.source) return null;
  const { transcribe, shorts } = qxDesktop!;
  const transcript = await transcribe.getHeld(videoToHear(project)).catch(() => null);
  if (!transcript) return null;
  const entries = readDictionary(await shorts.dictionary.list().catch(() => null));
  return { type: 'set-transcript', transcript: splitLongSentences(transcript), entries };
}

/**
 * Returns a closed project with its waiting transcript. Whoever needs the words of a project that isn't open reads it
 * through this. The transcript goes on waiting, because a second hearing with the user's dictionary may still improve it.
 */
export async function withHeldTranscript(project: Project): Promise<Project> {
  const command = await heldTranscriptCommand(project);
  return command ? applyCommand(project, command) : project;
}
