// Started by the core as a process of its own.
import { serveJobs } from '#kit/process/worker-job.ts';
import { WORD_JOBS } from './word-jobs.ts';

serveJobs(WORD_JOBS);
