/*
 * Checks that the answer to a single note can bring new spoken lines and pictures into a scene.
 * Each case sends a scripted answer through reviseFlaggedScene, which reads it into changes, and
 * then through rewritten, which works those into the scene. The film is built once when the module
 * loads and is shared by the cases. What is compared is the order of the sentences, and for each
 * picture what is said in it, what happens and who is seen.
 */
import { expect, test } from 'vitest'
import { scriptedTransport } from '@/common/models/testing'
import { reviseFlaggedScene, storyboardFromModel } from '@/making/script'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { rewritten } from './rewrite'

const people = ['Anna', 'Bert'].map((name) => ({
  id: name.toLowerCase(),
  kind: 'character',
  name,
  descriptor: 'a baker',
}))
const { storyboard } = storyboardFromModel(
  {
    title: 'Kuchen',
    entities: people,
    scenes: [
      {
        id: 'sc1',
        title: 'Küche',
        narration: ['Hier ist dein Kuchen.', 'Bis morgen!'].map((text) => ({ speaker: 'anna', text })),
        shots: [1, 2].map((sentence) => ({
          sentence,
          action: `Anna waves ${sentence}`,
          entity_ids: ['anna'],
        })),
      },
    ],
  },
  { brief: { ...DEFAULT_AUTO_BRIEF, prompt: 'Kuchen' } },
)
const scene = storyboard!.scenes[0]!
/**
 * Answers refer to lines by id, so the ids are taken from the built scene instead of being
 * assumed.
 */
const [first, second] = scene.narration.map(({ id }) => id) as [string, string]

/**
 * Placed behind the first line, so it has to land between the two. The speaker is given by name,
 * while the pictures are expected to hold the id "bert".
 */
const THANKS = { id: 'new1', after: first, speaker: 'Bert', kind: 'speech', text: 'Danke dir!' }

test.each<[string, object, string[], [said: string, action: string, seen: string][]]>([
  [
    'a line, with a picture of who says it',
    { lines: [THANKS] },
    ['Hier ist dein Kuchen.', 'Danke dir!', 'Bis morgen!'],
    [
      ['Hier ist dein Kuchen.', 'Anna waves 1', 'anna'],
      ['Danke dir!', 'Bert speaks', 'bert'],
      ['Bis morgen!', 'Anna waves 2', 'anna'],
    ],
  ],
  [
    'a line with the picture that the model gives it',
    {
      lines: [THANKS],
      shots: [{ id: 'new2', after: first, lineId: 'new1', action: 'Bert bows', seen: ['bert', 'anna'] }],
    },
    ['Hier ist dein Kuchen.', 'Danke dir!', 'Bis morgen!'],
    [
      ['Hier ist dein Kuchen.', 'Anna waves 1', 'anna'],
      ['Danke dir!', 'Bert bows', 'bert,anna'],
      ['Bis morgen!', 'Anna waves 2', 'anna'],
    ],
  ],
  [
    'two lines, one behind the other',
    { lines: [THANKS, { ...THANKS, id: 'new2', after: 'new1', speaker: 'Anna', text: 'Gern!' }] },
    ['Hier ist dein Kuchen.', 'Danke dir!', 'Gern!', 'Bis morgen!'],
    [
      ['Hier ist dein Kuchen.', 'Anna waves 1', 'anna'],
      ['Danke dir!', 'Bert speaks', 'bert'],
      ['Gern!', 'Anna speaks', 'anna'],
      ['Bis morgen!', 'Anna waves 2', 'anna'],
    ],
  ],
  [
    'a picture in which nobody speaks',
    { shots: [{ id: 'new1', after: scene.shots[1]!.id, action: 'The cake on the table', seen: [] }] },
    ['Hier ist dein Kuchen.', 'Bis morgen!'],
    [
      ['Hier ist dein Kuchen.', 'Anna waves 1', 'anna'],
      ['Bis morgen!', 'Anna waves 2', 'anna'],
      ['', 'The cake on the table', ''],
    ],
  ],
  [
    'nothing without words',
    {
      lines: [
        { ...THANKS, text: '' },
        { id: second, text: 'Bis bald!' },
      ],
    },
    ['Hier ist dein Kuchen.', 'Bis bald!'],
    [
      ['Hier ist dein Kuchen.', 'Anna waves 1', 'anna'],
      ['Bis bald!', 'Anna waves 2', 'anna'],
    ],
  ],
])('“Danach soll Bert sich bedanken” can add %s', async (_, answer, lines, pictures) => {
  const { transport } = scriptedTransport(() => answer)
  // Only the first line is flagged, yet the last case also expects the new text for the second
  // one.
  const flags = [{ id: first, note: 'Danach soll Bert sich bedanken' }]
  const changes = await reviseFlaggedScene({ transport, storyboard: storyboard!, scene, flags })
  const { narration, shots } = rewritten(scene, changes!, storyboard!.entities)
  expect(narration.map(({ text }) => text)).toEqual(lines)
  // A picture without a line gives '', as the cake on the table does in its last column entry.
  const saidIn = (lineId: string | null) => narration.find(({ id }) => id === lineId)?.text ?? ''
  expect(
    shots.map((shot) => [saidIn(shot.lineId), shot.subjectAction || shot.action, shot.entityIds.join()]),
  ).toEqual(pictures)
  // Lines and pictures share one space of ids: two new lines with their pictures make 4 + 4
  // entries, which have to give 8 different ids.
  expect(new Set([...narration, ...shots].map(({ id }) => id)).size).toBe(narration.length + shots.length)
})
