import type { StorySpine } from '../types'

export const NEWS_SPINE: StorySpine = {
  id: 'news',
  promptLabel: 'What the report is about',
  purpose:
    'A news piece says what happened before it says anything else, and keeps what is known apart from what somebody claims. Nothing in it is invented to make it rounder.',
  fields: [
    {
      key: 'event',
      ask: 'what happened, to whom and where, in one sentence that could be read out as the headline',
      anchored: true,
    },
    {
      key: 'consequence',
      ask: 'what is different from now on for the people it affects, and what is still open',
      anchored: true,
    },
  ],
  list: {
    key: 'facts',
    ask: 'what is known, the most important first',
    min: 2,
    max: 4,
    itemFields: [
      { key: 'known', ask: 'the fact, as exact as the request allows', anchored: true, minChars: 20 },
      {
        key: 'source',
        ask: 'who says so or how it is known; "not confirmed" when nobody does',
        minChars: 3,
      },
    ],
  },
  order: ['event', 'facts', 'consequence'],
  mustCover: ['facts', 'consequence'],
}
