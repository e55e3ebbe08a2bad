import { isMainThread, parentPort, workerData } from 'node:worker_threads'
import { crossCorrelateAudio } from './correlate'

interface CorrelateData {
  isCorrelation: true
  a: Int16Array
  b: Int16Array
}

/** This file as the host finds it, to start a thread from. */
export const correlateFile = import.meta.filename

const data = workerData as CorrelateData | null
if (!isMainThread && data?.isCorrelation) parentPort!.postMessage(crossCorrelateAudio(data.a, data.b))
