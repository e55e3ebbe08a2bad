import { type Graph, isLink } from './check'

/** What a graph asks for, as far as it can be drawn without a model. */
export interface Wanted {
  width?: number
  height?: number
  frames?: number
  fps?: number
  seconds?: number
  seed?: number
  /** Names of uploaded files that the result shows or plays. */
  picture?: string
  clip?: string
  sound?: string
}

/** What a picture model is told, and which pictures it is shown. */
export interface PictureOrder {
  prompt: string
  references: string[]
  seed: number
}

export function pictureOrderOf(graph: Graph): PictureOrder {
  const nodes = Object.values(graph)
  const texts = nodes.flatMap(({ inputs }) =>
    [inputs.prompt, inputs.text].filter((text) => typeof text === 'string'),
  )
  return {
    // What must not be seen is the shorter one.
    prompt: texts.sort((a, b) => b.length - a.length)[0] ?? '',
    // Further passes over a picture have none.
    seed: Math.max(0, ...nodes.map(({ inputs }) => Number(inputs.seed ?? inputs.noise_seed) || 0)),
    references: nodes.flatMap(({ class_type, inputs }) =>
      class_type === 'LoadImage' ? [String(inputs.image)] : [],
    ),
  }
}

/** The way from a result back to its source goes through these inputs first. */
const MAIN_INPUTS = [
  'video',
  'images',
  'samples',
  'pixels',
  'av_latent',
  'video_latent',
  'latent_image',
  'latent',
  'image',
]

const numberOr = (value: unknown) => (typeof value === 'number' ? value : undefined)

const numbers = (inputs: Record<string, unknown>, names: readonly string[]) =>
  Object.fromEntries(
    names.flatMap((name) => (typeof inputs[name] === 'number' ? [[name, inputs[name]]] : [])),
  )

/** The constants that some classes read. */
interface Constants {
  image: string
  audio: string
  file: string
  amount: number
  batch_index: number
  length: number
  duration: number
  seed: number
}

type Step = (inputs: Constants, before: Wanted, of: (input: string) => Wanted) => Wanted

const doubled: Step = (_inputs, before) => ({
  ...before,
  width: (before.width ?? 0) * 2,
  height: (before.height ?? 0) * 2,
})

/** Classes that do more than hand on what they get. */
const STEPS: Readonly<Record<string, Step>> = {
  LoadImage: ({ image }) => ({ picture: image }),
  LoadAudio: ({ audio }) => ({ sound: audio }),
  LoadVideo: ({ file }) => ({ clip: file }),
  SolidMask: () => ({}),
  LTXVLatentUpsampler: doubled,
  ImageUpscaleWithModel: doubled,
  // One latent stands for four pictures, the first for one.
  LatentConcat: (_inputs, before, of) => ({
    ...before,
    frames: (of('samples1').frames ?? 0) + (of('samples2').frames ?? 0) + 3,
  }),
  LatentCut: ({ amount }, before) => ({ ...before, frames: amount * 4 - 3 }),
  ImageFromBatch: ({ batch_index, length }, before) => ({
    ...before,
    frames: Math.min(length, (before.frames ?? 0) - batch_index),
  }),
  HunyuanFoleySampler: ({ duration, seed }, before) => ({ ...before, seconds: duration, seed }),
  TrimAudioDuration: ({ duration }, before) => ({ ...before, seconds: duration }),
}

/** Follows the graph from one node back to where its pictures and sounds come from. */
export function wantedOf(graph: Graph, id: string): Wanted {
  const known = new Map<string, Wanted>()
  const visit = (nodeId: string): Wanted => {
    const done = known.get(nodeId)
    if (done) return done
    known.set(nodeId, {})
    const { class_type, inputs } = graph[nodeId]!
    const of = (input: string) => (isLink(inputs[input]) ? visit(inputs[input][0]) : {})
    const names = Object.keys(inputs).filter((name) => isLink(inputs[name]))
    const inOrder = [...MAIN_INPUTS.filter((name) => names.includes(name)), ...names]
    // What is nearer on the main way counts.
    const before: Wanted = Object.assign({}, ...inOrder.map(of).reverse())
    const step = STEPS[class_type]
    const found = step
      ? step(inputs as unknown as Constants, before, of)
      : {
          ...before,
          ...numbers(inputs, ['width', 'height', 'fps']),
          ...(typeof inputs.length === 'number' && { frames: inputs.length }),
          seed: before.seed ?? numberOr(inputs.seed ?? inputs.noise_seed),
        }
    known.set(nodeId, found)
    return found
  }
  return visit(id)
}
