/*
 * Checks who reads a film and how a designed voice is described. The casting cases hand `castFilm`
 * a bare run with just the fields that it reads, cast to the full type, and look only at the
 * narrator's voice. What differs between them is where the wish for a voice comes from: the
 * protagonist, the order, voices turned down before, or a chosen voice whose service is gone. The
 * last case goes through the description of a designed voice instead.
 */
import { expect, test } from 'vitest'
import { styleById } from '@/common/generation'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import type { AutoVideoManifest } from '../records'
import { castFilm } from './cast'
import { designedVoice } from './design'

const lea = { id: 'lea', kind: 'character', name: 'Lea', voice: 'female' }
const tom = { id: 'tom', kind: 'character', name: 'Tom', voice: 'male' }

// In the vlogs the character tells the film, so their gender decides and no voice is named. In the
// stories the character has the opposite gender of the ordered voice, which shows that the order
// decides there and not the character.
test.each([
  ['vlog', 'Lea sucht das beste Franzbrötchen', [lea], 'piper:de_DE-kerstin-low'],
  ['vlog', 'Tom sucht das beste Franzbrötchen', [tom], 'piper:de_DE-thorsten-high'],
  ['story', 'Der Herbst, erzählt von einer Frauenstimme', [tom], 'piper:de_DE-kerstin-low', 'woman'],
  ['story', 'Der Herbst, mit einem männlichen Sprecher', [lea], 'piper:de_DE-thorsten-high', 'man'],
  ['story', 'Der Herbst, bloß keine Männerstimme', [tom], 'piper:de_DE-kerstin-low', 'woman'],
])(
  'a %s, “%s”, is told by who fits it',
  (videoTypeId, prompt, entities, voiceId, voice: string | null = null) => {
    // With an empty catalogue and only Piper ready, the choice is between local voices.
    const run = {
      brief: {
        prompt,
        reading: { voice },
        videoTypeId,
        language: 'de',
        voiceSource: 'auto',
        ratioId: '16:9',
        cuts: true,
      },
      storyboard: { entities, scenes: [] },
      voiceProviders: { piper: { ok: true } },
      assets: {},
    }
    const cast = castFilm(run as unknown as AutoVideoManifest, { voiceCatalogue: [] }, new Set())
    expect(cast.narrator!.voiceId).toBe(voiceId)
  },
)

test('who wants somebody else to tell a film hears somebody else, also the second time', () => {
  const voiceCatalogue = ['Alba', 'Bea', 'Cleo'].map((id) => ({ id, name: id, provider: 'openai' }))
  const tellerOf = (more: object) => {
    const brief = { prompt: 'Der Herbst', language: 'de', videoTypeId: 'story', ...more }
    const storyboard = { entities: [], scenes: [] }
    const run = { brief, storyboard, voiceProviders: { openai: { ok: true } }, assets: {} }
    return castFilm(run as unknown as AutoVideoManifest, { voiceCatalogue }, new Set()).narrator!.voiceId
  }
  const heard: string[] = []
  // `heard` grows with each turn and is passed as unwanted, so the third turn has just one of
  // three voices left. A repeated voice would make the set smaller than 3.
  for (const _ of 'abc') heard.push(tellerOf({ unwantedVoices: heard, reading: { voice: 'other' } }))
  expect(new Set(heard).size).toBe(3)
})

test.each([
  ['of its gender', 'female', null],
  ['of that gender that the order names', 'unknown', 'woman'],
])('where the service of a chosen voice is gone, one %s reads', (_, gender, voice) => {
  // The chosen voice can't read because its service isn't ok, but it is still in the catalogue, so
  // its gender can guide the choice. Where that is unknown, `reading.voice` steps in.
  const run = {
    brief: {
      reading: { voice },
      voiceId: 'anna',
      voiceProvider: 'elevenlabs',
      language: 'de',
      videoTypeId: 'story',
    },
    storyboard: { entities: [], scenes: [] },
    voiceProviders: { elevenlabs: { ok: false }, piper: { ok: true } },
    assets: {},
  }
  const voiceCatalogue = [{ id: 'anna', name: 'Anna', gender, provider: 'elevenlabs' }]
  const cast = castFilm(run as unknown as AutoVideoManifest, { voiceCatalogue }, new Set())
  expect(cast.narrator!.voiceId).toBe('piper:de_DE-kerstin-low')
})

test('who speaks in an old film has no scratches in the voice', async () => {
  const styleBible = styleById('retrofilm')!.bible
  const run = { brief: DEFAULT_AUTO_BRIEF, storyboard: { id: 's', styleBible }, series: null }
  const designVoice = async () => ({ voiceId: 'v' })
  const { description } = await designedVoice(lea as never, run as never, designVoice)
  // The text runs on straight from the look to "; speaks", so nothing about damage to the film can
  // stand between them.
  expect(description).toContain('home movie on Super 8 film of the 1970s; speaks')
})
