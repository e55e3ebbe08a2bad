import { extname } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { Measures, Order } from './arithmetic'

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
    const worker = new Worker(threadFile, { workerData: order })
    worker.once('message', resolve)
    worker.once('error', reject)
    worker.once('exit', () => reject(new Error('the measurement ended without a result')))
  })
}
