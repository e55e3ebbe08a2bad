import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

// A bundler writes what these words stand for into the page: all of them at once, or the one that is named.
const WHOLE_ENVIRONMENT = /import\.meta\.env(?!\??\.[A-Z])/
const KEY = /import\.meta\.env\??\.VITE_\w*(KEY|SECRET|TOKEN)\b/

/** The web key of a cloud project is made to be public. */
const PUBLIC = /VITE_FIREBASE_API_KEY/g

test('pages that are shipped hold no keys', () => {
  const files = execFileSync(
    'git',
    ['ls-files', '-co', '--exclude-standard', 'ui/**/*.ts', 'ui/**/*.tsx', 'making/**/*.ts'],
    {
      encoding: 'utf8',
    },
  )
  const faults = files
    .split('\n')
    .filter((file) => file && !/\.test\.tsx?$/.test(file))
    .filter((file) => {
      let text = ''
      try {
        text = readFileSync(file, 'utf8').replace(PUBLIC, '')
      } catch {
        // deleted, not committed yet
      }
      return text.split('\n').some((line) => {
        const isForDevelopers = /env\??\.DEV/.test(line)
        return WHOLE_ENVIRONMENT.test(line) || (!isForDevelopers && KEY.test(line))
      })
    })
  expect(faults).toEqual([])
})
