/*
 * Completes an LTX graph whose loaders, texts, noise and sound the caller has already put in,
 * either in one pass at full size or in two passes with an enlargement between them. Both ways
 * carry a Running through optional guides, join picture and sound into one latent, sample it,
 * separate the two again and decode them. The guider is built only after the last guide is in
 * place, because it needs the final model and texts. Nodes are written straight into the given
 * graph, and the ids must not clash with the caller's.
 */
import { MODEL_FILES } from '@/common/generation'
import { FRAME, from, type GraphNode, type Link, loadImage, node, sampled, type WorkflowGraph } from './graph'
import {
  cropped,
  decoded,
  fitted,
  HALF_FRAME,
  prepared,
  type Running,
  schedule,
  separated,
  textsOf,
  withHold,
  withLayout,
  withSound,
} from './ltxParts'

/**
 * Four sigmas make three steps. Starting at 0.85 instead of 1 keeps part of the enlarged first
 * pass, which is refined and not drawn anew.
 */
const SECOND_SCHEDULE = '0.85, 0.7250, 0.4219, 0.0'
const SECOND_SEED = 42

interface Stage {
  /** Gets the nodes of the stage. */
  graph: WorkflowGraph
  /** The model of the first pass. */
  model: Link
  guider(model: Link, running: Running): GraphNode
  start?: boolean
  holdGuide?: boolean
  layout?: boolean
}

/** At full size, between a first and a last frame. */
export function inOneStage({ graph, model, guider, holdGuide, layout }: Stage): void {
  const guide = { vae: from(3) }
  // The guides form a chain: 31 sets the first frame on the empty latent, 32 takes its texts and
  // latent from 31 and sets the last one (index -1) at the lower strength 0.7.
  Object.assign(graph, {
    11: loadImage('{{END_FRAME}}'),
    13: fitted(from(11), 'lanczos'),
    15: prepared(from(13)),
    30: node('EmptyLTXVLatentVideo', { ...FRAME, length: '{{FRAMES}}', batch_size: 1 }),
    31: node('LTXVAddGuide', {
      ...textsOf({ texts: 7 }),
      ...guide,
      latent: from(30),
      image: from(14),
      frame_idx: 0,
      strength: 1,
    }),
    32: node('LTXVAddGuide', {
      ...textsOf({ texts: 31 }),
      ...guide,
      latent: from(31, 2),
      image: from(15),
      frame_idx: -1,
      strength: 0.7,
    }),
  })
  let running: Running = { model, texts: 32, latent: from(32, 2) }
  // The order matters only for the chain: the layout guide builds on the hold guide's texts and
  // latent if there is one.
  if (holdGuide) running = withHold(graph, 38, running)
  if (layout) running = withLayout(graph, running)
  // Guides lengthen the latent with frames of their own, so 37 cuts these off before decoding. It
  // works on the picture alone, which is why 36 separates the sound first.
  Object.assign(graph, {
    33: withSound(running.latent, from(44)),
    34: guider(running.model, running),
    35: sampled(21, 20, 34, 22, 33),
    36: separated(from(35, 1)),
    37: cropped(running, from(36)),
    ...decoded(from(37, 2), from(36, 1)),
  })
}

/** Half the size first; then enlarged and refined. */
export function inTwoStages({ graph, model, guider, start, holdGuide, layout }: Stage): void {
  // The hold guide shows the start frame again, so it is left out when there is none.
  const holds = start && holdGuide
  const inPlace = (latent: Link) =>
    node('LTXVImgToVideoInplace', { vae: from(3), image: from(14), latent, strength: 1, bypass: false })
  graph[30] = node('EmptyLTXVLatentVideo', { ...HALF_FRAME, length: '{{FRAMES}}', batch_size: 1 })
  let running: Running = { model, texts: 7, latent: from(30) }
  if (start) {
    graph[31] = inPlace(from(30))
    running.latent = from(31)
  }
  if (holds) running = withHold(graph, 73, running)
  if (layout) running = withLayout(graph, running)
  Object.assign(graph, {
    33: withSound(running.latent, from(44)),
    34: guider(running.model, running),
    35: sampled(21, 20, 34, 22, 33),
    36: separated(from(35)),
  })
  // The second pass goes back to the plain texts of node 7, since guides made for the half-size
  // latent do not fit the enlarged one. If there were guides, node 74 removes their frames before
  // the upsampler sees them.
  let refined: Running = { ...running, texts: 7, latent: from(36) }
  if (holds || layout) {
    graph[74] = cropped(running, from(36))
    refined = { ...refined, texts: 74, latent: from(74, 2) }
  }
  graph[50] = node('LatentUpscaleModelLoader', { model_name: MODEL_FILES.ltx25Upscaler })
  graph[51] = node('LTXVLatentUpsampler', {
    samples: refined.latent,
    upscale_model: from(50),
    vae: from(3),
  })
  refined.latent = from(51)
  // Enlarging alters the first frame as well, so the start picture is put in again at the new
  // size.
  if (start) {
    graph[52] = inPlace(from(51))
    refined.latent = from(52)
  }
  if (holds) refined = withHold(graph, 75, refined)
  // The sound of the first pass goes in beside the enlarged picture and is sampled along with it.
  // The guider uses node 1 and not refined.model, so the layout LoRA acts in the first pass only.
  // Only a hold adds guide frames here, so only then is 76 needed.
  Object.assign(graph, {
    53: withSound(refined.latent, from(36, 1)),
    54: node('RandomNoise', { noise_seed: SECOND_SEED }),
    55: schedule(SECOND_SCHEDULE),
    56: guider(from(1), refined),
    57: sampled(21, 54, 56, 55, 53),
    58: separated(from(57)),
    ...(holds && { 76: cropped(refined, from(58)) }),
    ...decoded(holds ? from(76, 2) : from(58), from(58, 1)),
  })
}
