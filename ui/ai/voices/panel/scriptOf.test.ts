import { expect, it } from 'vitest'
import { failedLines, scriptOf } from './scriptOf'

it('gives roles their words, and says in brackets how', () => {
  const { lines, roles } = scriptOf(
    'Erzähler: Es war Abend.\n\nOpa (lacht): Na so was.\nAnna: Ja: um zehn (glaube ich).',
  )
  expect(lines).toEqual([
    { id: '1', text: 'Es war Abend.' },
    { id: '2', text: 'Na so was.', speaker: 'opa', delivery: 'lacht' },
    { id: '3', text: 'Ja: um zehn (glaube ich).', speaker: 'anna' },
  ])
  expect(roles.map(({ id }) => id)).toEqual(['opa', 'anna'])
})

it('names the line that was not spoken', () => {
  const said = failedLines([{ lineId: '2', error: 'RuntimeError: kaputt' }], 'Guten Tag.\nOpa: Na so was.')
  expect(said).toBe(
    'Die Aufnahme liegt bei den Medien, aber nicht alles ist gesprochen. Zeile 2 („Na so was.“): kaputt',
  )
})
