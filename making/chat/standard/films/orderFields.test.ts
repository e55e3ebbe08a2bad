import { expect, test } from 'vitest'
import { orderChanges } from './orderFields'

test.each<[string, object, object, object?]>([
  ['nothing is said of it', { prompt: 'Meer', musicWord: '' }, {}],
  [
    'without music and subtitles',
    { musicWord: 'none', subtitles: false },
    { musicWord: '', subtitles: false },
  ],
  ['without music, as some models say it', { musicWord: 'No music' }, { musicWord: '' }],
  ['in another language', { language: 'en' }, { language: 'en' }],
  ['in a style, in place of a reference', { styleId: 'anime' }, { styleId: 'anime', reference: null }],
  [
    'as it is ordered anyway, with its voice and reference',
    { language: 'de', styleId: 'anime', cuts: true },
    { cuts: true },
    { language: 'de', styleId: 'anime', cuts: false },
  ],
  ['much too long', { targetSeconds: 9000 }, { targetSeconds: 600 }],
  ['too short for three scenes', { targetSeconds: 5 }, { targetSeconds: 12 }],
  ['as long as a model may tell, where more is ordered', { targetSeconds: 600 }, {}, { targetSeconds: 1200 }],
  ['shorter than it is ordered', { targetSeconds: 60 }, { targetSeconds: 60 }, { targetSeconds: 1200 }],
  ['what only the form sets', { engineId: 'veo', voiceId: 'x' }, {}],
])('words in the chat change a film’s order: %s', (_, input, changes, order) =>
  expect(orderChanges({ ...input }, order)).toEqual(changes),
)
