import { extname } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Measures, Order } from './arithmetic'

/** A thread that has measured waits a while for more: to start one takes longer than most measurements. */
const IDLE_MS = 30_000
let idle: { worker: Worker; end: NodeJS.Timeout } | null = null

function takeIdle() {
  const worker = idle?.worker
  clearTimeout(idle?.end)
  idle = null
  return worker
}

function rest(worker: Worker) {
  worker.unref()
  void takeIdle()?.terminate()
  idle = { worker, end: setTimeout(() => void takeIdle()?.terminate(), IDLE_MS).unref() }
}

function start(threadFile: string) {
  const worker = new Worker(threadFile, { workerData: { isMeasuring: true } })
  // One that ends while it waits gets no more to do, and takes the host with it only if nobody listens.
  const forget = () => void (idle?.worker === worker && takeIdle())
  return worker.on('error', forget).on('exit', forget)
}

/** Measures decoded media beside the host, which has pages to answer meanwhile. */
export async function measure<Name extends keyof Measures>(
  name: Name,
  ...args: Parameters<Measures[Name]>
): Promise<ReturnType<Measures[Name]>> {
  const { carryOut, threadFile } = await import('./arithmetic')
  const order: Order<Name> = { measure: name, args }
  // Run from its sources, the host has no file that a thread could start from.
  if (extname(threadFile) === '.ts') return carryOut(order)
  return new Promise((resolve, reject) => {
    const worker = takeIdle() ?? start(threadFile)
    worker.ref()
    const onExit = () => reject(new Error('the measurement ended without a result'))
    worker.once('error', reject).once('exit', onExit)
    worker.once('message', (result) => {
      worker.off('error', reject).off('exit', onExit)
      rest(worker)
      resolve(result)
    })
    worker.postMessage(order)
  })
}
