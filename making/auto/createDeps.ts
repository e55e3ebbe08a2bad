/*
 * Gathers the services that the steps of an automatic film work with, bound to one project and one
 * run. One key check decides which voices are listed and is handed to the speech service and the
 * steps alike. Speech and voices are loaded before the result is returned, while cloud clients
 * wait for their first clip. Outside the desktop application music and the language model are
 * null, and a speech service that fails to start is null, too.
 */
import { generateId, messageOf } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { toLocalMediaUrl } from '@/common/media'
import type { EditorState, MediaKind } from '@/common/project'
import { type CatalogueVoice, OPENAI_VOICES } from '@/common/voices'
import {
  explainLocalModel,
  freeCardTenants,
  generateVideoWithPolling,
  loadCloud,
  withGpuLane,
  withLocalAvailability,
} from '@/making/generation'
import { createQwenTransport } from '@/making/model'
import { realMusicDeps } from '@/making/music'
import { createDefaultTts, ElevenLabsClient } from '@/making/voices'
import { world } from '@/making/world'
import { hasKey as hasServiceKey } from '@/making/world/proxy'
import { loadMedia } from '@/making/world/services'
import type { AutoDeps, VideoClient } from './deps'
import { createDefaultFs, type RunStateFs, runFolder } from './manifest'

const EXTENSIONS: Readonly<Record<string, string>> = {
  'video/mp4': 'mp4',
  'video/webm': 'webm',
  'audio/wav': 'wav',
  'audio/mpeg': 'mp3',
  'audio/flac': 'flac',
  'audio/ogg': 'ogg',
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
}
const BY_KIND: Readonly<Record<MediaKind, string>> = { video: 'mp4', audio: 'wav', image: 'png' }

/** Writes what a run makes into its own folder. */
const keepIn =
  (folder: string, fs: RunStateFs | null): AutoDeps['persist'] =>
  async (address, kind) => {
    const loaded = await loadMedia(address)
    // A failed load and an absent file system end alike, before a folder or file is made.
    if (!loaded.ok || !fs) throw new Error('Datei konnte nicht im Projekt gespeichert werden.')
    const { blob } = loaded
    // Parameters behind the type are cut off: “video/webm;codecs=vp9” gives webm. A type that is
    // empty or not in the table falls back to the kind, so an unlisted audio type is stored as
    // wav.
    const extension = EXTENSIONS[blob.type.split(';')[0]!] ?? BY_KIND[kind]
    const mediaId = generateId(`ai_${kind}`)
    const path = `${folder}/${mediaId}.${extension}`
    await fs.mkdir(folder)
    await fs.writeFile(path, await blob.arrayBuffer())
    // Pictures have no length to read; they, and media whose length is unknown, get 0 below.
    const facts = kind === 'image' ? null : await world.media.read(address, kind)
    return { mediaId, path, url: toLocalMediaUrl(path)!, duration: facts?.duration ?? 0 }
  }

async function voicesOf(hasKey: AutoDeps['hasKey']): Promise<CatalogueVoice[]> {
  const openai = hasKey('openai') ? OPENAI_VOICES : []
  if (!hasKey('elevenlabs')) return [...openai]
  // A failed request counts as no voices, so the OpenAI ones are still offered.
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return [...openai, ...voices.map((voice) => ({ ...voice, provider: 'elevenlabs' }) as CatalogueVoice)]
}

/** Services of the cloud load with the first clip that one of them makes. */
function videoClients(): AutoDeps['clients'] {
  const cloud = (name: 'fal' | 'kling' | 'runway'): VideoClient => ({
    async generate(prompt, options, onProgress) {
      // Loading here, not when the client is built, keeps runs without cloud clips from fetching
      // this code.
      const client = (await loadCloud())[name]
      return client.generateVideoWithPolling(prompt, options as never, onProgress) as ReturnType<
        VideoClient['generate']
      >
    },
  })
  return {
    comfy: { generate: generateVideoWithPolling },
    fal: cloud('fal'),
    kling: cloud('kling'),
    runway: cloud('runway'),
  }
}

interface DepsRequest {
  projectPath: string
  runId: string
  tell: AutoDeps['tell']
  projectState(): Promise<EditorState>
  applyToProject(actions: (state: EditorState) => readonly EditorAction[] | null): Promise<unknown>
  beforeCommit: AutoDeps['beforeCommit']
}

/** What the application has for automatic films. */
export async function createAutoDeps({ runId, ...project }: DepsRequest): Promise<AutoDeps> {
  const api = globalThis.desktopApi
  const hasKey = withLocalAvailability(hasServiceKey)
  const fs = createDefaultFs()
  // Turns a rejection into a logged null. Without it, one service that fails would reject the
  // Promise.all below and leave the run without any dependencies.
  const orNone = (what: string) => (error: unknown) => {
    console.warn(`[autovideo] ${what} not available:`, messageOf(error))
    return null
  }
  const [tts, voiceCatalogue] = await Promise.all([
    createDefaultTts({ hasKey }).catch(orNone('speech')),
    voicesOf(hasKey),
  ])
  return {
    ...project,
    fs,
    hasKey,
    tts,
    voiceCatalogue,
    music: api ? realMusicDeps() : null,
    qwen: api?.qwen ? createQwenTransport() : null,
    clients: videoClients(),
    persist: keepIn(runFolder(project.projectPath, runId), fs),
    explainUnavailable(engineId) {
      const { code = 'unreachable', message } = explainLocalModel(engineId)
      return { code, message }
    },
    systemMemory: api && (() => api.system.memory()),
    // Being async, it gives callers a promise even where there is no desktop host to tell.
    gpuBusy: async (isBusy) => api?.gpuFit.busy('auto-render', isBusy),
    releaseLocalEngine: ({ chatModel, keepComfy, onEvent }) =>
      withGpuLane(
        'Auto-Video: GPU freigeben',
        async () => {
          // The language model leaves the card before the other tenants are cleared. If that
          // fails, the error is swallowed and the clearing still goes ahead.
          if (chatModel) await api?.qwen.releaseGpu().catch(() => {})
          await freeCardTenants({ keepComfy })
        },
        { onEvent },
      ),
  }
}
