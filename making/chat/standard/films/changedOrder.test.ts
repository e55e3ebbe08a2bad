/*
 * Pins down which voice, reference and style of a stopped film outlive a later request. Where the
 * form is empty, the change comes from the prompt or the wish for a voice alone.
 */
import { expect, test } from 'vitest'
import type { AutoBrief } from '@/making/auto'
import { orderSince, stillChosen } from './changedOrder'

test.each([
  [null, 'anna'],
  ['man', null],
  ['other', null],
] as const)('a wish for the voice %j leaves of a stopped order the voice %s', (wants, voiceId) => {
  // Without a wish the voice comes through with the spread of the old order, although `chosen`
  // does not name it.
  const ordered = { voiceId: 'anna', voiceProvider: 'elevenlabs' } as AutoBrief
  expect(orderSince(ordered, {} as AutoBrief, 'Lieber anders', wants)).toMatchObject({ voiceId })
})

test('“Doch ohne die Vorlage”, “Lass das Referenzvideo weg” and a style from the form leave out a stopped order’s reference', () => {
  const ordered = { reference: { name: 'Spot.mp4' } } as AutoBrief
  const referenceAfter = (prompt: string) => orderSince(ordered, {} as AutoBrief, prompt).reference
  const said = ['Doch ohne die Vorlage', 'Lass das Referenzvideo bitte weg', 'Auf Englisch']
  expect(said.map(referenceAfter)).toEqual([null, null, ordered.reference])
  const form = { styleId: 'anime', chosen: { fields: ['styleId'] } } as unknown as AutoBrief
  // These words refuse no reference: here it is the form's `styleId` that drops it.
  expect(orderSince(ordered, form, 'Auf Englisch')).toMatchObject({ styleId: 'anime', reference: null })
})

test('another look that is asked for goes before the style that was chosen', () => {
  const ordered = { chosen: { fields: ['styleId', 'ratioId'] } } as unknown as AutoBrief
  // A wish for a look takes out `styleId` alone, so the chosen ratio has to stay each time.
  for (const look of [
    'Lieber als Knetanimation',
    'lieber gezeichnet',
    'soll aussehen wie ein alter Stummfilm, im Look von früher',
  ])
    expect(stillChosen(ordered, look)).toEqual(['ratioId'])
  expect(stillChosen(ordered, 'Auf Englisch')).toEqual(['styleId', 'ratioId'])
})
