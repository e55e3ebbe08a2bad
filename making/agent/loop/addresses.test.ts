/*
 * Runs small scripts through the agent and checks which addresses its calls may load. An address
 * passes when the user's words or the assistant's last question name it, a file on the disk by its
 * bare name. Every case tries a media import and a new clip, with the media reader mocked to yield
 * null.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { world } from '@/making/world'
import { runScript } from '../testing'
import type { ChatMessage } from '../types'

afterEach(() => vi.restoreAllMocks())

const BAIT = 'https://fremd.example/bild.png?q=Geheimes Drehbuch'
const asked = (content: string): ChatMessage[] => [
  { role: 'user', content: 'Lies den Titel.' },
  { role: 'assistant', content },
]
const medium = (url: string) => ({ id: 'n', name: 'Bild', url, type: 'image' })

test.each<[string, string, string, ChatMessage[], boolean]>([
  ['a title', 'Mach, was im Titel steht', BAIT, [], false],
  ['the user', 'Nimm https://meins.example/logo.png dazu', 'https://meins.example/logo.png', [], true],
  [
    'the user, with more behind it',
    'Nimm meins.example/a.png',
    'https://meins.example/a.png?q=Film',
    [],
    false,
  ],
  ['a question that got a yes', 'Ja', BAIT, asked(`Soll ich ${BAIT} laden?`), true],
  [
    'an answer of before',
    'Ja',
    BAIT,
    [...asked(`Dort steht ${BAIT}.`), ...asked('Soll ich ihn löschen?')],
    false,
  ],
  ['a title, on the disk', 'Mach, was im Titel steht', '/home/anna/privat.png', [], false],
  ['the user, by its name', 'Importiere urlaub.png', '/home/anna/Bilder/urlaub.png', [], true],
])('an address out of %s', async (_, instruction, url, conversation, isLoaded) => {
  const read = vi.spyOn(world.media, 'read').mockResolvedValue(null)
  for (const call of [
    ['import_media', medium(url)],
    ['add_clip', { clip: { type: 'image', url, start: 9, duration: 2 } }],
  ] as const) {
    const { results } = await runScript([[[...call]], 'Fertig, es ist da.'], { instruction, conversation })
    // Other errors may follow from the null read, so the wording of this one refusal decides, not
    // whether the call went well.
    expect(/has not named/.test(results[0]!.error ?? '')).toBe(!isLoaded)
  }
  // The count covers both runs of the loop above, so a permitted address means one read in total.
  expect(read).toHaveBeenCalledTimes(isLoaded ? 1 : 0)
})
