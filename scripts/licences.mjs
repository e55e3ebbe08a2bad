// Gathers the licences of everything that a build contains into one file that goes along with it.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const TEXT = /^(licen[cs]e|copying|notice)/i
const HEAD = `Zerquill contains the following works of others, each under its own licence. Where a licence asks for the
source code, it is found at the address below the name.
`

const readJson = (path) => JSON.parse(readFileSync(path, 'utf8'))

/** As Node looks for it: beside the one who needs it, then further up. */
function folderOf(name, from) {
  for (let at = from; at.startsWith(root); at = resolve(at, '..')) {
    const folder = join(at, 'node_modules', name)
    if (existsSync(join(folder, 'package.json'))) return folder
  }
  return null
}

/** Every package that the application needs, with all that they need themselves. */
function packagesOf(folder, found = new Map()) {
  for (const name of Object.keys(readJson(join(folder, 'package.json')).dependencies ?? {})) {
    const at = folderOf(name, folder)
    if (!at || found.has(at)) continue
    found.set(at, readJson(join(at, 'package.json')))
    packagesOf(at, found)
  }
  return found
}

const nameOf = (person) => (typeof person === 'string' ? person : (person?.name ?? ''))
const sourceOf = ({ repository, homepage }) =>
  (typeof repository === 'string' ? repository : repository?.url) ?? homepage ?? ''

/** Some packages name their licence and leave out its text. */
function usualText({ name, license, author }) {
  const family = ['GPL-2.0', 'Apache-2.0', 'MIT', 'ISC'].find((known) => String(license).includes(known))
  if (!family) throw new Error(`${name} comes without the text of its licence (${license})`)
  const holder = nameOf(author) || `the authors of ${name}`
  return `Copyright (c) ${holder}\n\n${readFileSync(resolve(root, 'resources/licences', `${family}.txt`), 'utf8')}`
}

function textOf(folder, about) {
  const files = readdirSync(folder).filter((file) => TEXT.test(file))
  return files.length > 0
    ? files.map((file) => readFileSync(join(folder, file), 'utf8').trim()).join('\n\n')
    : usualText(about).trim()
}

export function writeLicences(outDir) {
  /** Many share one text. */
  const texts = new Map()
  // A packed copy brings its own Node, with all that this is made of.
  const ofNode = readFileSync(resolve(root, 'resources/licences/Node.txt'), 'utf8').trim()
  texts.set(ofNode, [`Node.js ${process.version}\nhttps://github.com/nodejs/node`])
  for (const [folder, about] of packagesOf(root)) {
    const text = textOf(folder, about)
    const title = `${about.name} ${about.version} (${about.license})\n${sourceOf(about)}`.trim()
    texts.set(text, [...(texts.get(text) ?? []), title])
  }
  const line = '-'.repeat(80)
  const parts = [...texts].map(([text, titles]) => `${line}\n${titles.join('\n')}\n\n${text}\n`)
  mkdirSync(outDir, { recursive: true })
  writeFileSync(join(outDir, 'LICENCES.txt'), [HEAD, ...parts].join('\n'))
}
