import { expect, test } from 'vitest'
import { applyDetailsPatch, newProjectDetails, normalizeDetailsCharacter } from '@/common/details'
import { LINES } from './fields'
import { lostBySaving } from './lost'

test('nothing that was typed is lost by saving', () => {
  const details = applyDetailsPatch(newProjectDetails(), { characters: [{ name: 'Anna', age: '30' }] })
  expect(lostBySaving(details)).toEqual([])
  const nobody = { ...normalizeDetailsCharacter({}), background: 'Kommt vom Meer' }
  const overview = { ...details.overview, premise: 'Wort '.repeat(1400) }
  expect(lostBySaving({ ...details, overview, characters: [...details.characters, nobody] })).toEqual([
    expect.stringMatching(/^„Prämisse“ ist zu lang: Höchstens \d{4} Zeichen/),
    'Bei „Figur“ fehlt ein Name.',
  ])
  expect(LINES.people.read('Toni Schwester\nBert: alter Freund\nIda')).toEqual([
    { with: 'Toni', relation: 'Schwester' },
    { with: 'Bert', relation: 'alter Freund' },
  ])
})
