// The thread of `decodeWoff2Off`: one font in, one message out.
import { parentPort, workerData } from 'node:worker_threads';
import { decodeWoff2 } from './decode.ts';

parentPort!.postMessage(decodeWoff2(workerData));
