import { expect, test, vi } from 'vitest'
import { cancelError } from '@/making/model'
import { researchBlock, researchPrompt } from '.'

const now = new Date('2026-03-04T23:30:00Z')

test('each fact is one line, told once, with where it comes from', () => {
  const lines = researchBlock({
    prompt: 'Der Hafen',
    today: '2026-03-04',
    who: [
      { character: 'Ada', realPerson: 'Ada Meer', facts: 'Kapitänin' },
      { character: 'Bo' },
      { character: '', facts: 'singt' },
    ],
    events: [{ name: 'Regatta', now: 'im Juni' }, { name: 'Fest' }],
    findings: [
      { about: 'Hafen', text: 'ist tief', source: 'web', url: 'https://a' },
      { about: 'Hafen', text: 'ist tief' },
      { text: 'ist alt' },
      { text: '' },
    ],
  }).split('\n')
  expect(lines).toEqual([
    'RESEARCH (facts looked up for this request, 2026-03-04):',
    'Request: Der Hafen',
    '- Ada = Ada Meer: Kapitänin',
    '- singt',
    '- Regatta — now: im Juni',
    '- Hafen: ist tief (web, https://a)',
    '- ist alt',
  ])
  expect(researchBlock({ prompt: 'Der Hafen', who: [{ character: 'Bo' }] })).toBe('')
})

test('the web answers where the model fails, nothing is asked for no request, and a stop is no failure', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const fetchBytes = async () => ({ ok: false as const, error: 'offline' })
  const askJson = async () => ({})
  const search = vi.fn(async () => [
    { title: 'Hafen', snippet: 'wurde 1904 gebaut', url: 'https://b' },
    { title: 'Leer', snippet: '', url: 'https://c' },
  ])
  const build = async () => {
    throw new Error('Kein Modell')
  }
  const deps = { askJson, fetchBytes, search, now }
  expect(await researchPrompt(' Hafen ', { ...deps, build })).toContain(
    '\n- Hafen: wurde 1904 gebaut (web, https://b)',
  )
  expect(await researchPrompt('  ', { ...deps, build })).toBe('')
  expect(search).toHaveBeenCalledTimes(1)
  const stopped = async () => {
    throw cancelError()
  }
  await expect(researchPrompt('Hafen', { ...deps, build: stopped })).rejects.toThrow('Abgebrochen')
})
