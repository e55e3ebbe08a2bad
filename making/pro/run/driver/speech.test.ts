import { afterEach, expect, test, vi } from 'vitest'
import { analyseForUpload, keptRecordsFor } from '@/making/analysis'
import { analysingHost, memoryStorage } from '@/making/analysis/testing'
import { fakeRun } from '../testing'
import { withSpeech } from './speech'

afterEach(() => vi.unstubAllGlobals())

const file = (name: string) => ({ name, path: `/v/${name}`, size: 7 })

test.each([
  ['nobody can hear yet', false, []],
  ['can be heard since then', true, [['asr'], ['asr']]],
])('a follow-up listens once to what %s', async (_, hearsSpeech, listened) => {
  let warnings = [{ stage: 'asr', code: 'ENOMODEL' }]
  const host = analysingHost(() => ({ run: { warnings } }))
  const { runtime } = await host.api.vdm2.status()
  host.api.vdm2.status = async () => ({ runtime: { ...runtime, hearsSpeech } })
  vi.stubGlobal('desktopApi', host.api)
  vi.stubGlobal('localStorage', memoryStorage())
  // The first is cut after itself.
  const there = { reference: file('a.mp4'), targets: [file('a.mp4'), file('b.mp4')] }
  for (const one of there.targets) await analyseForUpload(one)
  host.asked.length = 0
  warnings = []
  const again = async () => {
    const kept = await keptRecordsFor(there.reference, there.targets)
    return withSpeech(kept, there, fakeRun().chat)
  }
  const { reference, targets } = await again()
  expect(targets.map((one) => one?.record.run?.warnings?.length)).toEqual(hearsSpeech ? [0, 0] : [1, 1])
  expect(reference?.record).toEqual(targets[0]?.record)
  await again()
  expect(host.asked.map(({ only }) => only)).toEqual(listened)
})
