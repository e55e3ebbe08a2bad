import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { crossCorrelateAudio } from './correlate'

/** This file as the host finds it, to start a thread from. */
export const correlateFile = import.meta.filename

const data = workerData as { isCorrelation: true; a: Int16Array; b: Int16Array } | null
if (!isMainThread && data?.isCorrelation) parentPort!.postMessage(crossCorrelateAudio(data.a, data.b))
