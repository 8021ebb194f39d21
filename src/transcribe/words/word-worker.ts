// Runs as a separate process that the core starts.
import { serveJobs } from '#kit/process/worker-job.ts';
import { WORD_JOBS } from './word-jobs.ts';

serveJobs(WORD_JOBS);
