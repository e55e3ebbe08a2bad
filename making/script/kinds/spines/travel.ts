/*
 * Sets out a travel film as a pull, two to five stops and something small that stays afterwards.
 * The stops are listed in the order of the way, so their sequence carries meaning.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * A place name may be as short as 3 characters, while the detail needs 20, because it has to
 * describe something a visitor can sense. The last scene delivers the keepsake.
 */
export const TRAVEL_SPINE: StorySpine = {
  id: 'travel',
  promptLabel: 'Where the journey goes',
  purpose:
    'A travel film takes one person along. A stop earns its place by something that exists nowhere else; "beautiful" exists everywhere.',
  fields: asked({
    pull: anchored('why one would go there: the thing seen from afar or heard of that does not let go'),
    keepsake: 'what stays with the traveller on the way home, small enough for a pocket or a sentence',
  }),
  list: {
    key: 'stops',
    ask: 'the stops, in the order of the way',
    min: 2,
    max: 5,
    itemFields: asked({
      place: { ask: 'the stop by its name', minChars: 3 },
      detail: { ask: 'the one thing there that a visitor smells, tastes, touches or hears', minChars: 20 },
    }),
  },
  order: ['pull', 'stops', 'keepsake'],
  mustCover: ['stops', 'keepsake'],
}
