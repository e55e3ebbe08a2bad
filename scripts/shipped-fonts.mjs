// Puts the shipped font faces and the emoji pictures beside the pages, made from their packages.
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')
const FACES = resolve(root, 'common/fonts/shipped-fonts.json')
const EMOJI = resolve(root, 'node_modules/@twemoji/svg')
const SHEET = 'fonts/bundled-fonts.css'
/** Pages fetch a part only for the letters in it; of two parts with the same letter, the later one. */
const SCRIPTS = [
  'thai',
  'devanagari',
  'arabic',
  'hebrew',
  'greek-ext',
  'greek',
  'cyrillic-ext',
  'cyrillic',
  'vietnamese',
  'latin-ext',
  'latin',
]

const slug = (family) => family.toLowerCase().replaceAll(' ', '-')

/** One entry a font file: a variable file holds all weights of a style. */
function shippedFiles() {
  const files = []
  for (const [family, styles] of Object.entries(JSON.parse(readFileSync(FACES, 'utf8')))) {
    const name = slug(family)
    const variable = resolve(root, 'node_modules/@fontsource-variable', name)
    const isVariable = existsSync(variable)
    const folder = isVariable ? variable : resolve(root, 'node_modules/@fontsource', name)
    const letters = JSON.parse(readFileSync(join(folder, 'unicode.json'), 'utf8'))
    for (const [style, weights] of Object.entries(styles)) {
      if (weights.length === 0) continue
      const spans = isVariable ? [[weights[0], weights.at(-1)]] : weights.map((weight) => [weight])
      // Few families were drawn for all of them.
      for (const span of spans)
        for (const script of SCRIPTS.filter((script) => script in letters)) {
          const source = join(
            folder,
            `files/${name}-${script}-${isVariable ? 'wght' : span[0]}-${style}.woff2`,
          )
          const part = script === 'latin' ? '' : `-${script}`
          const file = `${name}-${style}-${span.join('-')}${part}.woff2`
          files.push({ family, style, weight: span.join(' '), file, source, letters: letters[script] })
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
  unicode-range: ${letters};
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
