// Puts the shipped font faces and the emoji pictures beside the pages, made from their packages.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const FACES = resolve(root, 'common/fonts/shipped-fonts.json')
const EMOJI = resolve(root, 'node_modules/@twemoji/svg')
const SHEET = 'fonts/bundled-fonts.css'
/** Names of half of Europe need the second part, which pages fetch only for them. */
const LETTERS = {
  latin:
    'U+0000-00FF, U+0131, U+0152-0153, U+02BB-02BC, U+02C6, U+02DA, U+02DC, U+0304, U+0308, U+0329, U+2000-206F, U+20AC, U+2122, U+2191, U+2193, U+2212, U+2215, U+FEFF, U+FFFD',
  'latin-ext':
    'U+0100-0130, U+0132-0151, U+0154-02BA, U+02BD-02C5, U+02C7-02CC, U+02CE-02D7, U+02DD-02FF, U+1D00-1DBF, U+1E00-1E9F, U+1EF2-1EFF, U+20A0-20AB, U+20AD-20C4, U+2113, U+2C60-2C7F, U+A720-A7FF',
}

const slug = (family) => family.toLowerCase().replaceAll(' ', '-')

/** One entry a font file: a variable file holds all weights of a style. */
function shippedFiles() {
  const files = []
  for (const [family, styles] of Object.entries(JSON.parse(readFileSync(FACES, 'utf8')))) {
    const name = slug(family)
    const variable = resolve(root, 'node_modules/@fontsource-variable', name, 'files')
    const fixed = resolve(root, 'node_modules/@fontsource', name, 'files')
    for (const [style, weights] of Object.entries(styles)) {
      if (weights.length === 0) continue
      const isVariable = existsSync(variable)
      const spans = isVariable ? [[weights[0], weights.at(-1)]] : weights.map((weight) => [weight])
      for (const span of spans)
        for (const letters of Object.keys(LETTERS)) {
          const source = isVariable
            ? resolve(variable, `${name}-${letters}-wght-${style}.woff2`)
            : resolve(fixed, `${name}-${letters}-${span[0]}-${style}.woff2`)
          // A few families were never drawn for more.
          if (letters !== 'latin' && !existsSync(source)) continue
          const file = `${name}-${style}-${span.join('-')}${letters.slice('latin'.length)}.woff2`
          files.push({ family, style, weight: span.join(' '), file, source, letters })
        }
    }
  }
  return files
}

const rule = ({ family, style, weight, file, letters }) => `@font-face {
  font-family: "${family}";
  font-style: ${style};
  font-weight: ${weight};
  font-display: block;
  src: url("${file}") format("woff2");
  unicode-range: ${LETTERS[letters]};
}
`

const shippedSheet = (files) => files.map(rule).join('')

export function shippedFonts() {
  let outDir
  return {
    name: 'shipped-fonts',
    apply: 'build',
    configResolved(config) {
      outDir = resolve(config.root, config.build.outDir)
    },
    generateBundle() {
      const files = shippedFiles()
      this.emitFile({ type: 'asset', fileName: SHEET, source: shippedSheet(files) })
      for (const { file, source } of files)
        this.emitFile({ type: 'asset', fileName: `fonts/${file}`, source: readFileSync(source) })
    },
    writeBundle() {
      const folder = resolve(outDir, 'emoji')
      mkdirSync(folder, { recursive: true })
      // Some names hold the variation selector and some don't; here none does.
      for (const name of readdirSync(EMOJI).filter((entry) => entry.endsWith('.svg')))
        copyFileSync(join(EMOJI, name), join(folder, name.replaceAll('-fe0f', '')))
    },
  }
}
