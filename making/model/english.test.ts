/*
 * Checks which descriptions `inEnglish` has translated and what it falls back on. The model is a
 * stubbed desktop bridge whose single mock is reset before each test, so its answers and call
 * counts don't carry over.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import type { ModelCallAnswer } from '@/common/models'
import { inEnglish } from './english'

const asked = vi.fn<() => Promise<ModelCallAnswer>>()
beforeEach(() => {
  asked.mockReset()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('desktopApi', { qwen: { chatBlocking: asked, health: async () => ({}) } })
})

const FISHER = 'Ein Fischer wirft sein Netz ins Meer'
const says = (fullText: string) => ({ ok: true, fullText }) as ModelCallAnswer

// The sentence without small words matches neither word list, so the model is asked. The chatty
// answer has 359 characters once trimmed; with a prompt of 36 the limit is 3 × 36 + 40 = 148, so
// the prompt comes back unchanged.
it.each<[string, string, ModelCallAnswer, string]>([
  [
    'a German sentence',
    FISHER,
    says('A fisherman casts his net into the sea'),
    'A fisherman casts his net into the sea',
  ],
  ['a short list', 'Sonnenuntergang, Strand, Palmen', says('sunset, beach, palms'), 'sunset, beach, palms'],
  [
    'a sentence without small words',
    'Frau lacht, Kamera kommt langsam heran',
    says('woman laughs, camera slowly comes closer'),
    'woman laughs, camera slowly comes closer',
  ],
  ['an answer with thoughts', FISHER, says('<think>Hm</think>\nA fisherman'), 'A fisherman'],
  ['no model', FISHER, { ok: false, error: 'QWEN_BASE_URL is not set in .env' } as ModelCallAnswer, FISHER],
  ['a model that chats', FISHER, says('Gern! '.repeat(60)), FISHER],
])('%s is sent whole', async (_, prompt, answer, sent) => {
  asked.mockResolvedValue(answer)
  expect(await inEnglish(prompt)).toBe(sent)
})

it('English is sent as it is, and nobody is asked', async () => {
  expect(await inEnglish('a man in the rain, wind in his hair')).toBe('a man in the rain, wind in his hair')
  expect(asked).not.toHaveBeenCalled()
})
