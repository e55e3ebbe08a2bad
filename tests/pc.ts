import { join } from 'node:path'
import { registerVdm2Handlers, stopVdm2 } from '@/host/analysis'
import { registerGpuFitHandlers, stopGpuFit } from '@/host/engines/card'
import { registerComfyHandlers } from '@/host/engines/comfy'
import { registerLipSyncHandlers, stopLipSync } from '@/host/engines/lipsync'
import { registerVoiceHandlers, stopVoices } from '@/host/engines/voices'
import { runHandler, type Sender } from '@/host/handlers'
import { startPcHost } from '@/platform/standins/pcHost'
import { startApp } from './app'
import type { Studio } from './films'

/**
 * A PC that works for other devices: this process does what its program does there, with the application's own engines,
 * and a hidden second copy of the application carries out whole requests.
 */
export async function startPc(folder: string, { llm, generation, env }: Studio) {
  Object.assign(process.env, env, { ZQ_PC_HOST: '1', ZRQ_USER_DATA: join(folder, 'engines') })
  registerComfyHandlers()
  registerGpuFitHandlers()
  registerVoiceHandlers()
  registerLipSyncHandlers()
  registerVdm2Handlers({ shell: null, mainWindow: null })
  const host = await startPcHost({
    folder: join(folder, 'host'),
    relays: { comfy: generation.url, ollama: llm.url, '': llm.url },
    invoke(operation, args, { tell, signal }) {
      const sender = {
        notify: (event: string, payload: unknown) => tell(event, payload),
        notifyKey: (event: string, key: string, payload: unknown) => tell(event, payload, key),
        gone: signal,
      }
      return runHandler(sender as unknown as Sender, operation, args)
    },
  })
  const runnerData = join(folder, 'runner')
  const runner = await startApp({
    userData: runnerData,
    projectsRoot: join(folder, 'runner-projects'),
    env: {
      ZQ_JOB_RUNNER: '1',
      ZQ_JOB_RUNNER_DATA: runnerData,
      ZQ_PC_ADDRESS: host.url,
      ZQ_PC_KEY: host.key,
    },
  })
  return {
    host,
    runner,
    async stop() {
      await runner.stop()
      await Promise.all([stopVoices(), stopLipSync(), stopVdm2(), host.close()])
      stopGpuFit()
    },
  }
}
