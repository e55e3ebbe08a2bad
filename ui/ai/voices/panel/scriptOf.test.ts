import { expect, it } from 'vitest'
import { failedLines, labelsOf, scriptOf } from './scriptOf'

it('gives roles their words, and reads aloud what only looks like one', () => {
  const text =
    'Erzähler: Es war Abend.\n\nOpa (lacht): Na so was.\nAnna: Ja: um zehn (glaube ich).\nTipp: Mehl sieben.'
  expect(labelsOf(text)).toEqual({ labels: ['Opa', 'Anna', 'Tipp'], sure: ['opa'], repeated: [] })
  expect(scriptOf(text, [{ id: 'opa' }, { id: 'anna' }])).toEqual([
    { id: '1', text: 'Es war Abend.' },
    { id: '2', text: 'Na so was.', speaker: 'opa', delivery: 'lacht' },
    { id: '3', text: 'Ja: um zehn (glaube ich).', speaker: 'anna' },
    { id: '4', text: 'Tipp: Mehl sieben.' },
  ])
})

it('names the line that was not spoken', () => {
  const said = failedLines([{ lineId: '2', text: 'Na so was.', error: 'RuntimeError: kaputt' }])
  expect(said).toBe(
    'Die Aufnahme liegt bei den Medien, aber nicht alles ist gesprochen. Zeile 2 („Na so was.“): kaputt',
  )
})
