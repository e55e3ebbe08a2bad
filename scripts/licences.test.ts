/*
 * Writes the licence file into a temporary folder and checks it against the manifest's
 * dependencies.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { dependencies } from '../package.json'

test('a build names every library in it, with the text of its licence', async () => {
  // Plain script, like the build that calls it.
  const { writeLicences } = (await import('./licences.mjs' as string)) as {
    writeLicences(folder: string): void
  }
  const folder = mkdtempSync(join(tmpdir(), 'zq-licences-'))
  writeLicences(folder)
  const text = readFileSync(join(folder, 'LICENCES.txt'), 'utf8')
  rmSync(folder, { recursive: true })
  // In a title a space and the version follow the name, so a longer name that merely starts alike
  // doesn't count: "abc-d 1.0" is no "abc ".
  expect(Object.keys(dependencies).filter((name) => !text.includes(`${name} `))).toEqual([])
  for (const licence of [
    'Node.js is licensed',
    'GNU GENERAL PUBLIC LICENSE',
    'SIL OPEN FONT LICENSE',
    'Apache License',
  ])
    expect(text).toContain(licence)
})
