/*
 * Checks the workflow graphs against a generation server started for this run, and checks their
 * wiring directly. The server and one uploaded file must exist before the tests run, so both are
 * awaited at the top level. The large table fills each graph's placeholders with dummy values and
 * posts it; the smaller tests pin down placeholder names, links between nodes, the copying done by
 * transforms and the arithmetic of speech pieces.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, describe, expect, it } from 'vitest'
import { startGeneration } from '@/platform/standins/generation'
import { fillWorkflow, findOutputNode, stripOutputMarker, workflowPlaceholders } from '../server/fill'
import { foleyForClip, upscaleVideoGraph } from './clips'
import { ENGINE_GRAPHS } from './engines'
import type { WorkflowGraph } from './graph'
import { fluxTextToImage, qwenImage21Turbo, qwenImageEdit } from './images'
import {
  ltx25FirstLastToVideo,
  ltx25ImageToVideo,
  ltx25MidFrame,
  ltx25Preset,
  ltx25SpeechToVideo,
  ltx25TextToVideo,
} from './ltx'
import { wan22SpeechToVideo } from './speech'
import { withImageStyleLora, withStyleLora, withUpscaleTail } from './transforms'
import { wanImageToVideo, wanTextToVideo } from './wan'
import { wan22b14ImageToVideo, wan22b14ImageToVideoMotion } from './wan14b'

const folder = mkdtempSync(join(tmpdir(), 'zq-graphs-'))
const server = await startGeneration({ folder, troubles: Array(99).fill('lost') })
// The server is closed first, as it was given the folder that is then removed.
afterAll(async () => {
  await server.close()
  rmSync(folder, { recursive: true })
})

const upload = async (name: string) => {
  const form = new FormData()
  form.set('image', new Blob(['x']), name)
  await fetch(`${server.url}/upload/image`, { method: 'POST', body: form })
  return name
}
/**
 * This name fills the placeholders that stand for files, and the rest get 64. MID_FRAME ends like
 * a file placeholder but is a frame number, so it is excepted.
 */
const file = await upload('file')

/** A value for everything that a graph may ask for. */
const values = (graph: WorkflowGraph) =>
  Object.fromEntries(
    workflowPlaceholders(graph).map((name) => [
      name,
      /FRAME$|FILE$|^REF|AUDIO$|VIDEO$|IMAGE$/.test(name) && name !== 'MID_FRAME' ? file : 64,
    ]),
  )

/**
 * A distilled preset has a template of its own, so it becomes a row of its own.
 */
const engineGraphs = Object.entries(ENGINE_GRAPHS).flatMap(([engine, modes]) =>
  Object.entries(modes).flatMap(([mode, preset]): [string, WorkflowGraph][] => [
    [`${engine} ${mode}`, preset.template],
    ...(preset.distilled
      ? [[`${engine} ${mode} distilled`, preset.distilled.template] as [string, WorkflowGraph]]
      : []),
  ]),
)
/**
 * Six flags give 2 ** 6 = 64 combinations, one bit each: 5 is binary 000101, so start and speaks
 * are set. The voice flag is missing here because ltx25Preset does not take it; the engine table
 * covers it with ltx25SpeechToVideo.
 */
const ltxVariants = Array.from({ length: 64 }, (_, bits): [string, WorkflowGraph] => {
  const has = (bit: number) => Boolean(bits & (1 << bit))
  const flags = {
    start: has(0),
    end: has(1),
    speaks: has(2),
    holdGuide: has(3),
    layout: has(4),
    identityLora: has(5) ? 'hqstyle_wan22_i2v_low.safetensors' : undefined,
  }
  return [`ltx ${JSON.stringify(flags)}`, ltx25Preset(flags).template]
})

it.each([
  ...engineGraphs,
  ...ltxVariants,
  ['speech in five pieces with a motion', wan22SpeechToVideo.templateFor(9, true)],
  ['flux', fluxTextToImage.schnell.template],
  ['edited picture without references', qwenImageEdit.templateFor(0)],
  ['edited picture', withImageStyleLora(qwenImageEdit.templateFor(5))],
  ['picture', qwenImage21Turbo.template],
  ['picture after others', withImageStyleLora(qwenImage21Turbo.templateFor(16))],
  ['enlarged clip', upscaleVideoGraph],
  ['sound', foleyForClip.template],
  ['enlarged shot', withUpscaleTail(withStyleLora(wan22b14ImageToVideo.template))],
] as [string, WorkflowGraph][])('the server takes the graph: %s', async (_name, graph) => {
  // The mark of the output node is stripped from what is sent, while findOutputNode below needs
  // the graph that still has it.
  const prompt = stripOutputMarker(fillWorkflow(graph, values(graph)))
  expect(findOutputNode(graph)).toBeDefined()
  const answer = await fetch(`${server.url}/prompt`, { method: 'POST', body: JSON.stringify({ prompt }) })
  expect(await answer.json()).toMatchObject({ node_errors: {}, prompt_id: expect.any(String) })
})

/**
 * The names are compared as one string, so a placeholder too many, one too few or another order
 * fails. The expected names are in alphabetical order.
 */
const needs = (graph: WorkflowGraph) => workflowPlaceholders(graph).join(' ')

describe('a graph asks for', () => {
  it.each([
    ['wan', wanTextToVideo.template, 'CFG FPS FRAMES HEIGHT NEGATIVE PROMPT SEED STEPS WIDTH'],
    ['ltx text', ltx25TextToVideo.template, 'FPS FRAMES HALF_HEIGHT HALF_WIDTH NEGATIVE PROMPT SEED'],
    [
      'ltx voice',
      ltx25SpeechToVideo.template,
      'AUDIO_FILE FPS FRAMES HALF_HEIGHT HALF_WIDTH HEIGHT NEGATIVE PROMPT SECONDS SEED START_FRAME WIDTH',
    ],
    [
      'ltx first and last frame',
      ltx25FirstLastToVideo.template,
      'END_FRAME FPS FRAMES HEIGHT NEGATIVE PROMPT SEED START_FRAME WIDTH',
    ],
    [
      'picture after two',
      qwenImage21Turbo.templateFor(2),
      'CFG FULL_HEIGHT FULL_WIDTH HEIGHT NEGATIVE PROMPT REF_1 REF_2 SEED WIDTH',
    ],
  ])('what its kind needs: %s', (_name, graph, names) => {
    expect(needs(graph)).toBe(names)
  })
})

it('guides a clip through both passes', () => {
  const { template: graph } = ltx25Preset({ start: true, holdGuide: true, layout: true })
  // Writes a link as node.output, so 76.2 is output 2 of node 76.
  const link = (id: string | number, input: string) =>
    (graph[id]!.inputs[input] as [string, number]).join('.')
  // The conditioning must run through the guides in one chain, 7, 73, 85, 74, 75, 76; a link that
  // skipped a node would lose that node's guide.
  expect([link(73, 'positive'), link(85, 'positive'), link(74, 'positive')]).toEqual(['7.0', '73.0', '85.0'])
  expect([link(75, 'positive'), link(76, 'positive'), link(60, 'samples')]).toEqual(['74.0', '75.0', '76.2'])
  // The two passes differ in their model: node 34 takes it from node 83, node 56 straight from the
  // loader.
  expect([link(34, 'model'), link(56, 'model')]).toEqual(['83.0', '1.0'])
  // Zero frames count as 121. For 73 the middle is 72 / 2 / 8 = 4.5 steps, rounded up to 5, so
  // frame 40.
  expect([0, 25, 73, 121].map(ltx25MidFrame)).toEqual([64, 16, 40, 64])
})

it('lets only clips without a voice mumble not', () => {
  expect(ltx25ImageToVideo.DEFAULT_NEGATIVE).toContain('mumbling')
  expect(ltx25SpeechToVideo.DEFAULT_NEGATIVE).not.toContain('mumbling')
  expect(ltx25Preset({ speaks: true }).DEFAULT_NEGATIVE).not.toContain('mumbling')
})

it('changes copies only, and only graphs that it fits', () => {
  const { template, distilled } = wanImageToVideo
  expect(distilled!.template[9]!.inputs.sampler_name).toBe('lcm')
  expect(template[9]!.inputs.sampler_name).toBe('uni_pc')
  // toBe compares identity: a graph that the transform does not fit comes back as the same object,
  // not as an equal copy.
  expect(withStyleLora(template)).toBe(template)
  expect(withStyleLora(wan22b14ImageToVideoMotion.template)[17]!.inputs.model).toEqual(['style_lora', 0])
  expect(withImageStyleLora(fluxTextToImage.dev.template)).toBe(fluxTextToImage.dev.template)
  // The tail is put between decoding and saving: up_apply reads the pictures of node 9, and node
  // 10 now saves those of up_fit.
  const enlarged = withUpscaleTail(wanTextToVideo.template)
  expect(enlarged[10]!.inputs).toMatchObject({ images: ['up_fit', 0], fps: '{{FPS}}' })
  expect(enlarged.up_apply!.inputs.image).toEqual(['9', 0])
})

it('cuts speech into as many pieces as it needs', () => {
  // More than 4 seconds need a second piece, five is the most, and a length that is not a number
  // gives one.
  expect([4, 4.4, 10, 19, 24, Number.NaN].map(wan22SpeechToVideo.chunksFor)).toEqual([1, 2, 3, 5, 5, 1])
  // The piece's number is added to the seed and the sum wraps at 2 ** 32: adding 2 gives the
  // largest seed, adding 3 gives 0.
  expect(wan22SpeechToVideo.chunkSeeds(2 ** 32 - 3, 3)).toEqual({ SEED_C2: 2 ** 32 - 1, SEED_C3: 0 })
  expect(wan22SpeechToVideo.templateFor(3)[82]!.inputs.batch_index).toBe(11)
})
