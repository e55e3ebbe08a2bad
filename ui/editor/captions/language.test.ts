/*
 * Pins down which parts of a file name count as a language: three-letter codes are shortened,
 * regions kept in lower case, and media endings or codes without a two-letter form refused.
 */
import { expect, test } from 'vitest'
import { languageOfFile } from './language'

test.each<[string, string | undefined]>([
  ['Film.de.srt', 'de'],
  ['Film.ger.srt', 'de'],
  ['Film.pt-BR.srt', 'pt-br'],
  ['Film.de-v2.srt', 'de'],
  ['Film.en.sdh.srt', 'en'],
  ['Film.alt.srt', undefined],
  ['Film.ts.srt', undefined],
  ['Vortrag.srt', undefined],
])('the name %s says the language %s', (name, language) => {
  expect(languageOfFile(name, '')).toBe(language)
})

test('what a file says of itself goes before its name', () => {
  expect(languageOfFile('Film.mp4.vtt', 'WEBVTT\nLanguage: gsw\n\n')).toBe('gsw')
})
