// Puts the shipped font faces and the emoji pictures beside the pages, made from their packages.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const FACES = resolve(root, 'ui/shell/fonts/shipped-fonts.json')
const EMOJI = resolve(root, 'node_modules/@twemoji/svg')
const SHEET = 'fonts/bundled-fonts.css'
const LATIN =
  'U+0000-00FF, U+0131, U+0152-0153, U+02BB-02BC, U+02C6, U+02DA, U+02DC, U+0304, U+0308, U+0329, U+2000-206F, U+20AC, U+2122, U+2191, U+2193, U+2212, U+2215, U+FEFF, U+FFFD'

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
      if (existsSync(variable)) {
        const range = [weights[0], weights.at(-1)]
        files.push({
          family,
          style,
          weight: range.join(' '),
          file: `${name}-${style}-${range.join('-')}.woff2`,
          source: resolve(variable, `${name}-latin-wght-${style}.woff2`),
        })
        continue
      }
      for (const weight of weights)
        files.push({
          family,
          style,
          weight,
          file: `${name}-${style}-${weight}.woff2`,
          source: resolve(fixed, `${name}-latin-${weight}-${style}.woff2`),
        })
    }
  }
  return files
}

const rule = ({ family, style, weight, file }) => `@font-face {
  font-family: "${family}";
  font-style: ${style};
  font-weight: ${weight};
  font-display: block;
  src: url("${file}") format("woff2");
  unicode-range: ${LATIN};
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
