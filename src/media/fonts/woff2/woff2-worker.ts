// The thread behind `decodeWoff2Off`. It receives one font and posts one message.
import { parentPort, workerData } from 'node:worker_threads';
import { decodeWoff2 } from './decode.ts';

parentPort!.postMessage(decodeWoff2(workerData));
