/*
 * Feeds lostBySaving details that would not survive saving whole and checks the exact messages,
 * after making sure that complete details give none. The cases are overlong texts, entries without
 * a name, too many list entries and a relationship without its relation.
 */
import { expect, test } from 'vitest'
import {
  applyDetailsPatch,
  newProjectDetails,
  normalizeDetailsCharacter,
  normalizeDetailsPlace,
} from '@/common/details'
import { LINES } from './fields'
import { lostBySaving } from './lost'

test('nothing that was typed is lost by saving', () => {
  const details = applyDetailsPatch(newProjectDetails(), { characters: [{ name: 'Anna', age: '30' }] })
  expect(lostBySaving(details)).toEqual([])
  const nobody = { ...normalizeDetailsCharacter({}), background: 'Kommt vom Meer' }
  const nowhere = normalizeDetailsPlace({ status: { note: 'Abgebrannt' } })
  // 7000 characters, beyond the limit of four digits that the message has to name.
  const overview = { ...details.overview, premise: 'Wort '.repeat(1400) }
  const characters = [...details.characters, nobody]
  // The order counts: messages on the boxes come first, then those on entries in the order of
  // ENTITIES.
  expect(lostBySaving({ ...details, overview, characters, places: [nowhere] })).toEqual([
    expect.stringMatching(/^„Prämisse“ ist zu lang: Höchstens \d{4} Zeichen/),
    'Bei „Figur“ fehlt ein Name.',
    'Bei „Ort“ fehlt ein Name.',
  ])
  const phrases = {
    ...details.characters[0]!,
    catchphrases: Array.from({ length: 15 }, (_, i) => `Ahoi ${i}`),
  }
  // Only the second rule is too long, with about 900 characters; the short one before it must
  // pass.
  const rules = ['kurz', 'Magie '.repeat(150)]
  expect(lostBySaving({ ...details, world: { ...details.world, rules }, characters: [phrases] })).toEqual([
    expect.stringMatching(/Regeln.*: Ein Eintrag darf höchstens \d+ Zeichen haben/),
    '„Typische Sätze“ bei Anna hat zu viele Einträge: Höchstens 12 haben Platz.',
  ])
  // A colon, a blank, and neither: only 'Ida' ends up without a relation and is asked about.
  const relationships = LINES.people.read('Toni Schwester\nBert: alter Freund\nIda')
  expect(relationships.slice(0, 2)).toEqual([
    { with: 'Toni', relation: 'Schwester' },
    { with: 'Bert', relation: 'alter Freund' },
  ])
  const related = { ...details.characters[0]!, relationships }
  expect(lostBySaving({ ...details, characters: [related] })).toEqual([
    '„Beziehungen“ bei Anna: Schreib dazu, wer „Ida“ ist, etwa „Toni: Schwester“.',
  ])
})
