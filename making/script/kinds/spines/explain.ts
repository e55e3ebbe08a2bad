/*
 * Sets out an explainer as a question, a chain of two to five causes and effects, and one closing
 * answer. The fields and the list are only asked for here; `order` says how scenes hand them over.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * The answer is asked for right after the question but delivered last, because it is meant to be
 * understood only through the links. Without `opensFreely`, the first scene has to deliver the
 * question, which is why `mustCover` can leave it out.
 */
export const EXPLAIN_SPINE: StorySpine = {
  id: 'explain',
  promptLabel: 'The question the viewer asks',
  purpose:
    'An explainer answers ONE question so well that the viewer can retell the answer at dinner. It is a chain of causes, not a tour of facts.',
  fields: asked({
    question: anchored("the question in the viewer's own words, with what is puzzling about it"),
    answer: anchored(
      'the whole answer in one sentence, which the viewer only fully understands after the links',
    ),
  }),
  list: {
    key: 'links',
    ask: 'the links of the chain, each one causing the next',
    min: 2,
    max: 5,
    itemFields: asked({
      cause: 'what happens, as something that can be seen happening',
      effect: { ask: 'what that makes happen next, with the detail that surprises', minChars: 20 },
    }),
  },
  order: ['question', 'links', 'answer'],
  mustCover: ['links', 'answer'],
}
