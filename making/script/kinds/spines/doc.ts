import type { StorySpine } from '../types'

export const DOC_SPINE: StorySpine = {
  id: 'doc',
  promptLabel: 'The subject of the documentary',
  purpose:
    'A documentary makes a claim about something real and shows the evidence for it. A subject with no claim is a slideshow.',
  fields: [
    {
      key: 'claim',
      ask: 'the one thing this film argues about its subject — a statement someone could disagree with, not a description',
      anchored: true,
    },
    { key: 'meaning', ask: 'what it means now: why the claim matters today', anchored: true },
  ],
  list: {
    key: 'evidence',
    ask: 'what the film shows to support the claim, in the order it should be shown',
    min: 2,
    max: 4,
    itemFields: [
      { key: 'observation', ask: 'the thing the camera can actually point at' },
      {
        key: 'fact',
        ask: 'the concrete detail it proves: a number, a date, a name, a measurement',
        anchored: true,
        minChars: 20,
      },
    ],
  },
  order: ['claim', 'evidence', 'meaning'],
  opensFreely: true,
  mustCover: ['evidence', 'meaning'],
}
