/*
 * Sets out what a documentary has to know about itself before it is written: a claim, two to four
 * pieces of evidence and a meaning for today. `asked` turns each record into a list of keyed
 * fields, and `anchored` marks answers that must speak of this one subject.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * `order` and `mustCover` hold plain strings, so a renamed field or list key must be changed there
 * by hand. `opensFreely` releases the first scene from delivering the claim, although the claim
 * still leads the order.
 */
export const DOC_SPINE: StorySpine = {
  id: 'doc',
  promptLabel: 'The subject of the documentary',
  purpose:
    'A documentary makes a claim about something real and shows the evidence for it. A subject with no claim is a slideshow.',
  fields: asked({
    claim: anchored(
      'the one thing this film argues about its subject — a statement someone could disagree with, not a description',
    ),
    meaning: anchored('what it means now: why the claim matters today'),
  }),
  list: {
    key: 'evidence',
    ask: 'what the film shows to support the claim, in the order it should be shown',
    min: 2,
    max: 4,
    itemFields: asked({
      observation: 'the thing the camera can actually point at',
      fact: anchored('the concrete detail it proves: a number, a date, a name, a measurement', 20),
    }),
  },
  order: ['claim', 'evidence', 'meaning'],
  opensFreely: true,
  mustCover: ['evidence', 'meaning'],
}
