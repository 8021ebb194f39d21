/** The paths of a project's files. Ids must be checked with `isValidId` first. */
import { join } from 'node:path';

export const PROJECT_DIR_SUFFIX = '.tessaline';
export const PROJECT_FILE = 'project.json';
export const TIMELINE_DIR = 'timeline';

export function projectDir(rootDir: string, id: string): string {
  return join(rootDir, id + PROJECT_DIR_SUFFIX);
}

export function projectFile(rootDir: string, id: string): string {
  return join(projectDir(rootDir, id), PROJECT_FILE);
}

export function timelineDir(rootDir: string, id: string): string {
  return join(projectDir(rootDir, id), TIMELINE_DIR);
}
