import { join } from 'node:path'
import { isJobRunner } from '@/host/environment'
import { handle, notifyPages } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import type { LogSource } from './modelLogs'
import { gpuTenants } from './tenants'
import { createGpuFit, type GpuFit } from './watcher'

let running: GpuFit | null = null

/** Once, where the card is: a copy that works for other devices leaves it to the one on the screen. */
function startGpuFit() {
  if (running || isJobRunner()) return
  running = createGpuFit({
    markerFile: join(systemFolder('userData'), 'gpu-busy.json'),
    send: (warning) => notifyPages('gpu-fit:warning', warning),
  })
  running.start()
}

export const stopGpuFit = () => running?.stop()
/** What a worker prints tells when it loads a model. */
export const noteLog = (source: LogSource, chunk: string) => running?.noteLog(source, chunk)

/** Others compute on the processor while this work has the card. */
export async function withCard<T>(label: string, work: () => Promise<T>): Promise<T> {
  running?.setBusy(label, true)
  try {
    return await work()
  } finally {
    running?.setBusy(label, false)
  }
}

export function registerGpuFitHandlers() {
  startGpuFit()
  handle('gpu-fit:check', (_, model) => running?.checkNow(String(model ?? '')) ?? false)
  handle('gpu-fit:tenants', gpuTenants)
  handle('gpu-fit:busy', ({ gone }, label, isOn) => {
    // A run that dies with its page never says that it has ended.
    gone.addEventListener('abort', () => running?.clearBusy(), { once: true })
    return running?.setBusy(String(label ?? ''), Boolean(isOn)) ?? []
  })
  handle('gpu-fit:utilMean', (_, t0, t1) => running?.utilMean(t0, t1) ?? null)
}
