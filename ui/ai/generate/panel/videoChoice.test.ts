import { expect, it, vi } from 'vitest'
import { chooseVideoEngine } from './videoChoice'

const keys = vi.hoisted(() => ({ runway: true }))
vi.mock('@/making/world/proxy', async (original) => ({
  ...(await original<object>()),
  hasKey: (service: string) => service === 'runway' && keys.runway,
}))

it.each([
  ['of 8 s', 8, true, ['ändert den angehängten Film', '$0.40', 'rund 50 s'], []],
  ['of unknown length', undefined, true, ['ändert den angehängten Film', 'kostet Guthaben'], []],
  ['without a key', 8, false, [], ['kein API-Key, um Filme zu ändern']],
])(
  'an attached film %s costs what its service takes, whichever model is chosen',
  (_, seconds, hasKey, reasons, why) => {
    keys.runway = hasKey
    const wish = { model: 'ltx-2.5-local', styleId: null, ratio: '16:9', duration: 5 }
    const choice = chooseVideoEngine({ ...wish, film: { seconds } })
    expect([choice.engine?.provider, choice.reasons]).toEqual(['runway', reasons])
    expect(choice.rejected.map((one) => one.why)).toEqual(why)
  },
)
