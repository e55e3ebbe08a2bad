import { mayFail } from '@/common/basics'
import { stopVdm2, warmVdm2 } from '@/host/analysis'
import { startZqApi, stopZqApi } from '@/host/engines/account'
import { stopGpuFit } from '@/host/engines/card'
import { startComfyAtLaunch, stopComfy } from '@/host/engines/comfy'
import { startDuz, stopDuz } from '@/host/engines/editing'
import { stopLipSync } from '@/host/engines/lipsync'
import { stopVoiceStudio } from '@/host/engines/voiceStudio'
import { stopVoices } from '@/host/engines/voices'
import { removeUnfinishedFilms, stopExports } from '@/host/export'
import { killRunningPrograms, proxyGenerator } from '@/host/media'
import { setCurrentProject } from '@/host/projects'
import { isRemote } from '@/host/remote'
import { installWaitingUpdate } from '@/host/update'
import { app } from './context'

/** The computer may be shutting down, where nobody can answer a question. */
const saveOpenWork = async () => app.mainWindow?.settleWork()

export interface Backend {
  /** Names the backend when it does not start. */
  label: string
  start(): unknown
}

export interface StopStep {
  label: string
  stop(): unknown
}

/**
 * What starts once the window is there, one after the other: two of them would load their models onto
 * the same graphics card. The one that holds the sign-in comes first, the one that takes minutes last.
 */
export const backends: Backend[] = [
  { label: 'account backend', start: startZqApi },
  { label: 'editing backend', start: startDuz },
  { label: 'video analysis', start: () => (isRemote() ? undefined : warmVdm2()) },
  { label: 'generation server', start: startComfyAtLaunch },
]

/** What must have ended before the application does, in this order. */
export const stopSteps: StopStep[] = [
  { label: 'saveOpenWork', stop: saveOpenWork },
  { label: 'stopExports', stop: stopExports },
  { label: 'stopDuz', stop: stopDuz },
  { label: 'stopZqApi', stop: stopZqApi },
  { label: 'proxyGenerator.stopAll', stop: () => proxyGenerator.stopAll() },
  { label: 'stopGpuFit', stop: stopGpuFit },
  { label: 'stopVdm2', stop: stopVdm2 },
  { label: 'stopVoices', stop: stopVoices },
  { label: 'stopLipSync', stop: stopLipSync },
  { label: 'stopVoiceStudio', stop: stopVoiceStudio },
  { label: 'killRunningPrograms', stop: killRunningPrograms },
  // On a busy computer the windows of an export take too long to close.
  { label: 'removeUnfinishedFilms', stop: removeUnfinishedFilms },
  { label: 'stopComfy', stop: stopComfy },
  { label: 'closeProject', stop: () => setCurrentProject(null) },
  { label: 'installUpdate', stop: installWaitingUpdate },
]

export async function startBackends() {
  for (const { label, start } of backends) {
    await mayFail(`[Main] ${label} failed to start:`, start)
  }
}
