import { messageOf } from '@/common/basics'
import {
  explainLocalModel,
  generateFoley,
  isLocalModelReady,
  upscaleVideo,
  withLocalAvailability,
} from '@/making/generation'
import { defaultFetchBytes } from '@/making/lookup'
import { createQwenTransport } from '@/making/model'
import { realMusicDeps } from '@/making/music'
import { upscaleFile } from '@/making/upscale'
import { createDefaultTts, ElevenLabsClient } from '@/making/voices'
import { hasKey as hasServiceKey } from '@/making/world/proxy'
import type { AutoDeps } from '../deps'
import { createDefaultFs } from '../manifest'
import { referenceReaders } from '../reference'
import { blockoutClient } from '../rooms/blockout'
import { cardServices, localVideoOptions } from './card'
import { videoClients, voicesOf } from './clients'
import { footageServices } from './footage'
import { createKeeper } from './keep'
import { lipsEngine } from './lips'
import { pictureServices } from './pictures'
import { visionServices } from './vision'

interface DepsRequest
  extends Pick<AutoDeps, 'projectPath' | 'tell' | 'projectState' | 'applyToProject' | 'beforeCommit'> {
  runId: string
  /** Of the run: what works for it outside ends too. */
  signal?: AbortSignal
}

export async function createAutoDeps({ runId, signal, ...project }: DepsRequest): Promise<AutoDeps> {
  const vision = visionServices(signal)
  const fetchBytes = defaultFetchBytes()
  const api = globalThis.desktopApi
  const hasKey = withLocalAvailability(hasServiceKey)
  const fs = createDefaultFs()
  const orNone = (what: string) => (error: unknown) => {
    console.warn(`[autovideo] ${what} not available:`, messageOf(error))
    return null
  }
  const [tts, voiceCatalogue, libraryPath] = await Promise.all([
    createDefaultTts({ hasKey }).catch(orNone('speech')),
    voicesOf(hasKey),
    api?.system.getPath('userData').catch(() => null),
  ])
  const keeper = createKeeper(project.projectPath, runId, fs)
  return {
    ...project,
    ...cardServices(),
    lookups: fetchBytes && { fetchBytes, ask: vision?.ask ?? null },
    ...(api && pictureServices()),
    ...referenceReaders(vision?.ask ?? null, project.tell),
    ...(api?.ffmpeg && footageServices(keeper)),
    fs,
    libraryPath: libraryPath || null,
    hasKey,
    tts,
    voiceCatalogue,
    ...(hasKey('elevenlabs') && { designVoice: ElevenLabsClient.designVoice }),
    lips: lipsEngine(),
    vision,
    blockout: api?.blockout ? blockoutClient : null,
    ...(isLocalModelReady('foley') && { generateFoley }),
    ...(api && { upscaleFile, upscaleVideo }),
    music: api ? realMusicDeps() : null,
    qwen: api?.qwen ? createQwenTransport() : null,
    clients: videoClients(),
    persist: keeper.persist,
    explainUnavailable(engineId) {
      const { code = 'unreachable', message } = explainLocalModel(engineId)
      return { code, message }
    },
    localVideoOptions: await localVideoOptions(),
  }
}
