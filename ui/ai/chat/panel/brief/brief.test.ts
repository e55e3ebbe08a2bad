/*
 * Checks the plain functions behind the form: which engine would make a film, what the lists and
 * status lines say, and which voices are offered or kept. Nothing is rendered and no service is
 * asked, since keys, the local server's complaint and the voice probe are made up here. The engine
 * catalogue is the real one, so a changed engine name, ability or order can alter what these tests
 * expect.
 */
import { describe, expect, test } from 'vitest'
import { offeredImageEngines } from '@/common/generation'
import { type AutoBrief, DEFAULT_AUTO_BRIEF, providerAllowed } from '@/making/auto'
import {
  engineFacts,
  type HasKey,
  imageOptions,
  needsLips,
  ratioOptions,
  statusLines,
  videoOptions,
} from './engines'
import { keepsVoice, voiceChoices, voicesToInstall } from './voices'

/**
 * Every test starts from the default brief and names just what differs, so a changed default
 * reaches all of them.
 */
const order = (change: Partial<AutoBrief> = {}): AutoBrief => ({ ...DEFAULT_AUTO_BRIEF, ...change })
const all: HasKey = () => true
const none: HasKey = () => false
/**
 * The made-up complaint ends with a full stop on purpose: problemOf removes it and engineLine sets
 * its own, which the expected texts depend on.
 */
const factsOf = (brief: AutoBrief, hasKey = all) =>
  engineFacts(brief, hasKey, () => 'ComfyUI läuft nicht — starte den lokalen Server (Port 8188).')
const said = (brief: AutoBrief, hasKey = all) =>
  statusLines(brief, factsOf(brief, hasKey), hasKey).map(({ text }) => text)

describe('the engine of the next film', () => {
  test('nothing can be made without one, and three reasons say why', () => {
    expect(ratioOptions('16:9', none)).toEqual([])
    // Without keys there is neither an engine nor a reference, so the first line is the engine's.
    const [text] = said(order(), none)
    expect(text).toMatch(/^Kein passendes Videomodell: LTX/)
    // More engines may be rejected, but the line stops after three, joined by the separator
    // counted here.
    expect(text!.split(' · ')).toHaveLength(3)
  })

  test('one that was chosen says what is wrong with it, and what helps', () => {
    const brief = order({ engineId: 'ltx-2.5-local' })
    expect(said(brief, none)[0]).toMatch(
      /\(Port 8188\)\. Starte den lokalen Server, oder wähle ein anderes Videomodell\./,
    )
    // Here the keys are all present, so what remains is the format. It is reported because the
    // engine was chosen by hand.
    expect(said(order({ engineId: 'ltx-2.5-local', ratioId: '4:5' }))[0]).toMatch(
      /: 4:5 wird nicht unterstützt\. Ändere das Format, oder wähle ein anderes Videomodell\./,
    )
  })

  test('a square film is made of clips that fill it', () => {
    const brief = order({ ratioId: '1:1' })
    expect(factsOf(brief)).toMatchObject({ engine: { id: 'ltx-2.5-local' }, problem: '' })
    expect(ratioOptions(brief.ratioId, all).map(({ value }) => value)).toEqual(['16:9', '9:16', '1:1'])
  })

  // The two booleans are the simple flag and the expected answer. The first and third rows differ
  // in that flag alone: without it an image engine is handed on too, and the vlog no longer needs
  // help with its lips.
  test.each([
    ['a vlog with a chosen voice', { videoTypeId: 'vlog', voiceId: 'nova' }, true, true],
    ['its clips speak themselves', { videoTypeId: 'vlog' }, true, false],
    ['its clips are made with the recording', { videoTypeId: 'vlog', voiceId: 'nova' }, false, false],
    [
      'a series by an engine that can’t',
      { videoTypeId: 'series', engineId: 'hunyuan-1.5-local' },
      false,
      true,
    ],
    ['somebody unseen tells it', { videoTypeId: 'doc', engineId: 'hunyuan-1.5-local' }, true, false],
  ])('whose mouths need help: %s', (_, change, simple, isNeeded) => {
    const brief = order(change)
    expect(needsLips(brief, factsOf(brief), all, simple)).toBe(isNeeded)
  })

  // In the first row another engine was chosen, so the automatic one can be recommended. In the
  // second the automatic engine is already the one in use, which leaves “Advanced AI”.
  test.each([
    [{ videoTypeId: 'series', engineId: 'hunyuan-1.5-local' }, 'Mit LTX 2.5 (lokal) geht es.'],
    [{ videoTypeId: 'vlog', voiceId: 'nova' }, 'Mit „Advanced AI“ geht es.'],
  ])('whoever orders %j without lip-sync hears what helps', (change, help) => {
    const brief = order(change)
    // The line about lips is added last, after the engine's own.
    expect(statusLines(brief, factsOf(brief), all, true).at(-1)!.text).toContain(help)
  })

  test('“Automatisch” names the image model that it would take, whichever is chosen', () => {
    const labels = offeredImageEngines().map(({ id }) => imageOptions(order({ imageModelId: id }), all))
    // With a single model the comparison below would hold whatever the label says.
    expect(labels.length).toBeGreaterThan(1)
    expect(new Set(labels.map(({ options }) => options[0]!.label)).size).toBe(1)
  })

  test('a reference decides the engine, unless the user has', () => {
    const reference = { kind: 'image', name: 'Look.png' } as AutoBrief['reference']
    const brief = order({ reference })
    expect(videoOptions(brief, factsOf(brief))[0]!.label).toBe('Automatisch (nach Referenz)')
    // The whole sentence is compared: the second half, about choosing the model, belongs there
    // while no engine is chosen.
    expect(said(brief)[0]).toBe(
      'Look, Farben und Kamera werden beim Start aus dem Bild gelesen; das Videomodell wird danach passend gewählt.',
    )
    // The end of the pattern matters: with an engine chosen, the sentence has to stop after the
    // picture.
    expect(said(order({ reference, engineId: 'ltx-2.5-local' }))[0]).toMatch(/aus dem Bild gelesen\.$/)
  })
})

describe('voices', () => {
  // One engine for each state: ready, not ready but installable, and neither. The sizes show up in
  // the list of what can be installed.
  const probe = {
    models: {
      kokoro: { ready: true },
      piper: { ready: false, installable: true, approxBytes: 1_260_000_000 },
      chatterbox: { ready: false, installable: false, approxBytes: 5 },
    },
  }
  const own = [{ id: 'rachel', name: 'Rachel', gender: 'female', accent: 'irish' }]
  const voices = voiceChoices({ own, probe, hasKey: (service) => service !== 'openai' })

  test('only those are listed that can speak', () => {
    // Piper and Chatterbox are missing because they are not ready, and OpenAI because it has no
    // key.
    expect(new Set(voices.map(({ provider }) => provider))).toEqual(new Set(['elevenlabs', 'kokoro']))
    expect(voices[0]!.about).toBe('weiblich · irish')
    // 1,260,000,000 bytes become 1.3 GB, written with a German comma. Chatterbox is left out since
    // it cannot be installed.
    expect(voicesToInstall(probe)).toEqual(['Piper (lokal) (1,3 GB)'])
  })

  test.each([
    ['auto', ['elevenlabs', 'kokoro']],
    ['elevenlabs', ['elevenlabs', 'kokoro']],
    ['free', ['kokoro']],
  ])('the source "%s" has those of %s', (source, providers) => {
    const fitting = voices.filter(({ provider }) => providerAllowed(provider, source))
    // The order counts as well: a set keeps the first appearance, so ElevenLabs voices have to
    // come before those of Kokoro.
    expect([...new Set(fitting.map(({ provider }) => provider))]).toEqual(providers)
  })

  test.each([
    ['rachel', 'en', true],
    ['rachel', 'de', true],
    ['kokoro:af_heart', 'en', true],
    ['kokoro:af_heart', 'de', false],
    [null, 'de', false],
  ])('%s goes on to speak when the film is in %s: %s', (voiceId, language, isKept) => {
    // Without a chosen voice there is nothing to keep, and the answer is false.
    expect(keepsVoice(voiceId, language, voices)).toBe(isKept)
  })
})

test('a service that was chosen earlier stands among the models that can be chosen', () => {
  const brief = { ...DEFAULT_AUTO_BRIEF, engineId: 'seedance-1.5' }
  expect(videoOptions(brief, factsOf(brief)).map(({ label }) => label)).toContain('Seedance 1.5 Pro')
})
