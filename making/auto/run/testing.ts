// Whole automatic films, made in memory. For tests.
import { editorReducer } from '@/common/editing'
import { project } from '@/common/editing/testing'
import type { ModelCallRequest } from '@/common/models/calls'
import { scriptedTransport } from '@/common/models/testing'
import type { EditorState } from '@/common/project'
import { type Progress, runSteps } from '@/making/runs'
import type { TtsService } from '@/making/voices'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps, VideoClient } from '../deps'
import { createManifest } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest } from '../records'
import { AUTO_STEPS } from '../steps'
import { withoutLostFiles } from './lost'

const path = '/projects/film'
const LETTERS_A_SECOND = 14
const PICTURE = { base64: 'QQ==', mimeType: 'image/png', dataUrl: 'data:image/png;base64,QQ==' }

/** All that outlives a kill: the run's record, its files, and the project. */
export interface Left {
  run: AutoVideoManifest
  steps: Progress
  files: Record<string, string | Uint8Array>
  film: EditorState
  orders: number
}

/** Brings files into the project, as the application does. */
export function importer() {
  let imported = 0
  const assetAPI = {
    import: async (_: string, file: string) => ({
      success: true,
      uuid: `asset_${++imported}`,
      metadata: { local_path: file.slice(path.length + 1) },
    }),
  }
  return { assetAPI }
}

/** Makes the film, or what is left of it; tells what it ordered, and all that it would have left behind when killed. */
export async function makeFilm(
  from: Left,
  answer: (request: ModelCallRequest) => string | null,
  /** `check` raises for orders that fail; `kills` also tells what a run that failed has left. */
  { check = () => {}, kills = [] }: { check?: (order: string) => void; kills?: Left[] } = {},
) {
  const { fs, files } = filesInMemory({ ...from.files })
  let { film } = from
  /** Letters of the last recording. */
  let said = 0
  const orders: string[] = []
  const order = (what: string) => {
    check(what)
    orders.push(what)
  }
  const shapes: (string | undefined)[] = []
  const { transport } = scriptedTransport((request) => answer(request) ?? '{}')
  // A service goes on with what it was given, whoever still waits for it.
  const client: VideoClient = {
    async generate(prompt, { duration, aspectRatio, onJob }) {
      order(`clip ${prompt}`)
      shapes.push(aspectRatio)
      onJob?.({ duration })
      await new Promise((done) => setTimeout(done, 2))
      return { url: `${duration}` }
    },
    resume: async (job) => `${(job as { duration: number }).duration}`,
  }
  const world: Partial<AutoDeps> = {
    fs,
    libraryPath: '/library',
    projectPath: path,
    tell() {},
    hasKey: () => true,
    qwen: transport,
    voiceCatalogue: [{ id: 'nova', name: 'Nova', gender: 'female', provider: 'openai' }],
    tts: {
      provider: 'openai',
      preflight: async () => ({ openai: { ok: true } }),
      async speak(text: string) {
        order(`line ${text}`)
        said = text.length
        return new Blob(['spoken'], { type: 'audio/wav' })
      },
    } as unknown as TtsService,
    localVideoOptions: { styleLoraImage: false } as AutoDeps['localVideoOptions'],
    explainUnavailable: () => ({ code: 'x', message: null }),
    async drawPicture({ prompt }) {
      order(`picture ${prompt}`)
      return PICTURE
    },
    measureStill: async () => ({ mean: 100, thumb: [orders.length, 0] }),
    frameOf: async () => PICTURE,
    clients: Object.fromEntries(
      ['comfy', 'fal', 'runway', 'openai', 'kling'].map((provider) => [provider, client]),
    ),
    async persist(made, kind) {
      const file = `${path}/${kind}-${Object.keys(files).length}`
      files[file] = kind
      const duration = { image: 0, audio: said / LETTERS_A_SECOND, video: Number(made) }[kind]
      return { mediaId: file, url: file, path: file, duration }
    },
    projectState: async () => film,
    async applyToProject(actionsFor) {
      film = (actionsFor(film) ?? []).reduce(editorReducer, film)
    },
    async beforeCommit() {},
    awaitReview: async () => ({ approved: true, flags: [] }),
  }
  const begun = await withoutLostFiles(fs, { ...from.run, steps: from.steps }, async () => film)
  const { state } = await runSteps<AutoVideoManifest, AutoDeps>({
    steps: AUTO_STEPS,
    state: begun,
    progress: begun.steps,
    world: world as AutoDeps,
    signal: new AbortController().signal,
    async save(run, steps) {
      kills.push(structuredClone({ run, steps, files, film, orders: orders.length }))
    },
    approve: async () => true,
  })
  return { orders, shapes, kills, film, state, world: world as AutoDeps }
}

export const ordered = (order: Partial<AutoBrief>): Left => ({
  run: createManifest({ runId: 'r', brief: { ...DEFAULT_AUTO_BRIEF, ...order } }),
  steps: { done: [], approvedUsd: 0 },
  files: {},
  film: project([]),
  orders: 0,
})
