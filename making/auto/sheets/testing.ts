// A run that draws: a fake engine writes down what it is asked for. For tests.
import { type ImageEngine, imageEngineById } from '@/common/generation'
import { runSteps } from '@/making/runs'
import { storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoDeps, AutoStep, PictureOrder } from '../deps'
import type { AutoPhaseEvent } from '../events'
import { createManifest } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest } from '../records'

const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Ein Hof', targetSeconds: 12, pipeline: 'advanced' as const }
const shot = (action: string, entity_ids: string[], more = {}) => ({
  action,
  entity_ids,
  framing: 'full',
  ...more,
})

/** Two scenes: Anna and Ben in a yard, then only the yard. */
export const { storyboard } = storyboardFromModel(
  {
    title: 'Der Hof',
    entities: [
      { id: 'anna', kind: 'character', name: 'Anna', descriptor: 'tall woman' },
      { id: 'ben', kind: 'character', name: 'Ben', descriptor: 'old man' },
      { id: 'yard', kind: 'environment', name: 'Hof', descriptor: 'old yard' },
    ],
    scenes: [
      { environment_id: 'yard', narration: [], shots: [shot('waits', ['anna']), shot('sits', ['ben'])] },
      { environment_id: 'yard', narration: [], shots: [shot('lies in the sun', ['yard'])] },
    ],
  },
  { brief },
)

export interface Drawn {
  order: PictureOrder
  /** From 1. */
  number: number
}

interface Drawing {
  steps: readonly AutoStep[]
  /** Ids of steps that an earlier attempt has ended. */
  progress?: readonly string[]
  /** What the model that sees says of each picture in turn. */
  seen?: (string | null)[]
  /** Raises for pictures that the engine doesn't give. */
  refuse?(drawn: Drawn): void
  /** Mean brightness. */
  light?(number: number): number
  /**
   * Spread over the fresh manifest last, so a test can begin from a run that already has packs or
   * other results.
   */
  state?: Partial<AutoVideoManifest>
  /**
   * Spread after the fakes, so that a test can replace any one of them.
   */
  deps?: Partial<AutoDeps>
  /**
   * The first is the run's picture engine and must be a known id; the whole list also decides for
   * which ids `hasKey` says yes.
   */
  engines?: readonly ImageEngine['id'][]
}

export const QWEN = 'comfy:qwen-image-2.1-turbo'

/**
 * Runs the steps through the real runner with a fake world. A run that fails doesn't reject: its
 * `state` is null and `error` holds the reason, so a test can still look at the orders and events
 * up to then.
 */
export async function drawAll({
  steps,
  refuse,
  light,
  state,
  deps,
  engines = [QWEN],
  seen = [],
  progress = [],
}: Drawing) {
  const orders: PictureOrder[] = []
  const events: AutoPhaseEvent[] = []
  const { fs, files } = filesInMemory()
  const world: Partial<AutoDeps> = {
    fs,
    projectPath: '/film',
    tell: (event) => events.push(event),
    hasKey: (_, id) => engines.includes(id ?? ''),
    localVideoOptions: { styleLoraImage: false } as AutoDeps['localVideoOptions'],
    async drawPicture(order) {
      // `push` gives the new length, so the first order is number 1. It comes before `refuse`, so
      // a refused picture is still recorded and uses up its number.
      const number = orders.push(order)
      refuse?.({ order, number })
      // The number is written into the picture itself, as "picture 3", because `measureStill` gets
      // nothing but the picture to tell it by.
      const base64 = btoa(`picture ${number}`)
      return { base64, mimeType: 'image/png', dataUrl: `data:image/png;base64,${base64}` }
    },
    measureStill: async ({ base64 }) => {
      const number = Number(atob(base64).split(' ')[1])
      // Each number gives another thumb, so no two drawn pictures look alike. A `light` of 0 is
      // kept; only a missing one becomes 100.
      return { mean: light?.(number) ?? 100, thumb: [number, 0] }
    },
    vision: {
      async ask() {
        // Takes from the caller's own array. Once it is empty, or where it holds null, the answer
        // is an empty object.
        const people = seen.shift()
        return { ok: true, answer: JSON.stringify(people ? JSON.parse(people) : {}) }
      },
    },
    ...deps,
  }
  const run: AutoVideoManifest = {
    ...createManifest({
      runId: 'r1',
      brief,
      storyboard: storyboard!,
      engineId: 'ltx-2.5-local',
      imageEngineId: imageEngineById(engines[0])!.id,
    }),
    ...state,
  }
  // Packs that came with `state` get a file for each path, as if an earlier run had drawn them.
  for (const [id, pack] of Object.entries(run.references.packs))
    for (const { path } of Object.values(pack)) files[path] = `known ${id}`
  const end = await runSteps<AutoVideoManifest, AutoDeps>({
    steps,
    state: run,
    progress: { done: progress, approvedUsd: 0 },
    world: world as AutoDeps,
    signal: new AbortController().signal,
    save: async () => {},
    approve: async () => true,
  }).catch((error: unknown) => ({ state: null, error }))
  // An event can be a warning by its status or by its phase; both count, but only with a message.
  const notes = events.flatMap(({ status, phase, message }) =>
    message && (status === 'warning' || phase === 'warning') ? [message] : [],
  )
  return { orders, notes, events, files, ...(end as { state: AutoVideoManifest; error?: unknown }) }
}
