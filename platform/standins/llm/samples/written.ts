import type { ScriptSample } from './types'

const entity =
  (kind: string) => (id: string, name: string, more: { descriptor: string; [field: string]: unknown }) => ({
    id,
    kind,
    name,
    ...more,
  })

export const character = entity('character')
export const object = entity('object')
export const environment = entity('environment')

/** A scene of the outline, and which part of the spine it tells. */
export const planned = (
  title: string,
  environment_id: string,
  covers: string,
  told: { beat: string; outcome: string },
) => ({ title, environment_id, covers, ...told })

const PLAIN_SHOT = {
  angle: 'eye',
  stage: [],
  position: '',
  target: '',
  travel: null,
  changes: [],
  expression: '',
  sfx: '',
}

const SEEN = ['framing', 'viewpoint', 'facing', 'angle'] as const

interface Shot {
  /** How large, from where, which side of them, and from how high: as much of it as isn't usual. */
  seen?: readonly string[]
  /** Who stands where; the picture shows them, unless it names others. */
  stage?: readonly { id: string; [place: string]: string }[]
  [field: string]: unknown
}

/** Scenes with one picture for each sentence; `usual` is what most pictures have in common. */
export const scenesOf = (usual: object) => (light: string, shots: readonly Shot[]) => ({
  light,
  shots: shots.map(({ seen = [], ...shot }, i) => ({
    ...PLAIN_SHOT,
    entity_ids: shot.stage?.map(({ id }) => id),
    ...usual,
    sentence: i + 1,
    ...shot,
    ...Object.fromEntries(seen.map((word, at) => [SEEN[at], word])),
  })),
})

/** A text that is spoken over the pictures. */
export const spoken = (text: string) => [
  { when: 'one paragraph each, and each with a job', answer: text },
  { when: 'THE SENTENCES, in order:', answer: { breaks: [] } },
]

/** An outline, what is said in its film, and the pictures of each of its scenes. */
export const answersOf = (
  outline: { scene_outline: readonly { title: string }[] },
  said: ScriptSample['answers'],
  scenes: readonly object[],
): ScriptSample['answers'] => [
  { when: 'entries in scene_outline', answer: outline },
  ...said,
  ...scenes.map((answer, i) => ({ when: `SCENE: ${outline.scene_outline[i]!.title}`, answer })),
]
