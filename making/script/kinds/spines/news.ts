/*
 * Sets out a news report as the event, two to four known facts and the consequence. Every fact is
 * asked for together with its source, which keeps knowledge and claim apart before any sentence is
 * written.
 */
import type { StorySpine } from '../types'
import { anchored, asked } from './fields'

/**
 * The first scene delivers the event, since nothing here lets it open freely. `source` needs only
 * 3 characters, so a short name of a speaker passes, and so does the "not confirmed" that its
 * question allows.
 */
export const NEWS_SPINE: StorySpine = {
  id: 'news',
  promptLabel: 'What the report is about',
  purpose:
    'A news piece says what happened before it says anything else, and keeps what is known apart from what somebody claims. Nothing in it is invented to make it rounder.',
  fields: asked({
    event: anchored(
      'what happened, to whom and where, in one sentence that could be read out as the headline',
    ),
    consequence: anchored('what is different from now on for the people it affects, and what is still open'),
  }),
  list: {
    key: 'facts',
    ask: 'what is known, the most important first',
    min: 2,
    max: 4,
    itemFields: asked({
      known: anchored('the fact, as exact as the request allows', 20),
      source: { ask: 'who says so or how it is known; "not confirmed" when nobody does', minChars: 3 },
    }),
  },
  order: ['event', 'facts', 'consequence'],
  mustCover: ['facts', 'consequence'],
}
