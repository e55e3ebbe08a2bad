/*
 * Defines what an advert has to settle before its scenes are written, as data for the prompt texts
 * and the checks. The concept names come from ADVERT_CONCEPTS for both the question and the
 * allowed values, so the two stay in step.
 */
import { ADVERT_CONCEPTS } from '../concepts'
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * "concept" is missing from the order on purpose of the rules: it shapes the advert, and a scene
 * that claims to cover it is reported as a fault. "itch" and "proof" may be left out. An advert
 * may open on any part, but still has to end on "call_to_action".
 */
export const ADVERT_SPINE: StorySpine = {
  id: 'advert',
  promptLabel: 'The product and what is to be said of it',
  purpose:
    'An advert makes one person want one thing for one reason. Whoever lists five reasons has not found the one.',
  fields: asked({
    concept: {
      ask: `the shape of the advert, one of these by its name — ${Object.entries(ADVERT_CONCEPTS)
        .map(([name, description]) => `${name} (${description})`)
        .join(' ')}`,
      enum: Object.keys(ADVERT_CONCEPTS),
    },
    itch: 'the moment in which the viewer misses this product without knowing it: a place, a hand, a face',
    promise: anchored('the ONE thing the product does about it, as something that can be seen happening'),
    proof: anchored(
      'why one believes it: a demonstration, a difference, or a fact that the request itself gives — never an invented one',
    ),
    call_to_action: anchored(
      "what the viewer is to do now, in one short spoken instruction with the product's name in it",
    ),
  }),
  order: ['itch', 'promise', 'proof', 'call_to_action'],
  opensFreely: true,
  mustCover: ['promise', 'call_to_action'],
}
