/*
 * Builds two spines for a series from one shared episode plan: one for the opening episode, one
 * for those that follow. Both spread the shared plan and then put one field of their own in front
 * of its fields. The spread is shallow, so both hold the same `list` and `mustCover` objects.
 */
import type { StorySpine } from '../types'
import { asked } from './fields'

/** What every episode has. */
const EPISODE: Omit<StorySpine, 'promptLabel' | 'purpose'> = {
  id: 'series',
  fields: asked({
    conflict: 'what these people cannot agree on, and why it has to be settled tonight',
    turn: 'what one of them does or says that cannot be taken back',
    planted: 'one thing that is seen or said in passing and that a later episode comes back to',
    hook: 'the last moment of the episode: a door that opens, a name, a lie found out — left open',
  }),
  list: {
    key: 'cast',
    ask: 'the characters who SPEAK in this episode, each wanting something different',
    min: 2,
    max: Number.POSITIVE_INFINITY,
    capByScenes: false,
    itemFields: asked({
      name: { ask: "the character's name exactly as written in the entities", minChars: 2 },
      wants: 'what they want from the others in THIS episode — concrete enough that it can be refused',
    }),
  },
  order: ['conflict', 'turn', 'hook'],
  mustCover: ['turn', 'hook'],
}

/**
 * The prologue is asked for but stands in no `order`, so the first scene still delivers the
 * conflict. `fields` must come after the spread, or the shared fields would replace the longer
 * list.
 */
export const SERIES_SPINE: StorySpine = {
  ...EPISODE,
  promptLabel: 'The idea of the series',
  purpose:
    'A series lives from people who want different things from each other and cannot leave. An episode is the evening on which that comes to the table.',
  fields: [
    {
      key: 'prologue',
      ask: 'what a viewer must know before the first word is spoken: the world and its rule, in one or two sentences that a narrator can say',
      minChars: 30,
    },
    ...EPISODE.fields,
  ],
}

/**
 * Unlike the prologue, `picks_up` also leads `order`: the scenes run picks_up, conflict, turn,
 * hook, and the first one takes up the open thread. `mustCover` stays as inherited, with turn and
 * hook.
 */
export const SERIES_NEXT_SPINE: StorySpine = {
  ...EPISODE,
  promptLabel: 'The idea of this episode',
  purpose:
    'An episode goes on where the last one left a door open. It changes something between its people that cannot be changed back, and opens the next door.',
  fields: [
    {
      key: 'picks_up',
      ask: 'which open thread of the earlier episodes this one takes up, and what has become of it since',
    },
    ...EPISODE.fields,
  ],
  order: ['picks_up', ...EPISODE.order],
}
