import type { Requests } from '@/host/bridge'
import { type Handler, handle } from '@/host/handlers'
import { hostLink } from '@/host/remote'
import { comfyLog, comfyStatus, ensureAttention, restartComfy, startComfy, stopComfy } from './supervisor'

/** The program that works for other devices owns the server while it runs on this PC. */
function answer<M extends Extract<keyof Requests, `comfy:${string}`>>(message: M, here: Handler<M>) {
  const either = async (...[sender, ...args]: Parameters<Handler<M>>) =>
    (await hostLink.alive())
      ? hostLink.invoke(message, args)
      : (here as (...all: unknown[]) => unknown)(sender, ...args)
  handle(message, either as Handler<M>)
}

export function registerComfyHandlers() {
  answer('comfy:start', startComfy)
  answer('comfy:stop', stopComfy)
  answer('comfy:restart', restartComfy)
  answer('comfy:ensure-attention', (_sender, mode) => ensureAttention(mode))
  answer('comfy:status', comfyStatus)
  answer('comfy:getLog', () => ({ log: comfyLog() }))
}

/** With the application, unless that is switched off or done by somebody else. */
export async function startComfyAtLaunch(): Promise<void> {
  if (process.env.COMFYUI_AUTOSTART === '0' || (await hostLink.alive())) return
  const { error } = await startComfy()
  if (error) console.log('[comfy]', error)
}

export { comfySettings, interpreter as comfyPython } from './settings'
export { comfyMemoryMb, stopComfy } from './supervisor'
