// Tesseract's command line as far as the analysis uses it, for computers without that program:
// a picture on standard input becomes a table of words.
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { createWorker } from 'tesseract.js'

const LANGUAGE = 'deu'
const COLUMNS = 'level page_num block_num par_num line_num word_num left top width height conf text'.split(
  ' ',
)

const require = createRequire(import.meta.url)
const data = dirname(require.resolve(`@tesseract.js-data/${LANGUAGE}/package.json`))

// What the library has to say is no part of the table.
console.log = console.error
const worker = await createWorker(LANGUAGE, 1, {
  // Without a place of its own it loads the language from outside.
  langPath: join(data, '4.0.0_best_int'),
  cacheMethod: 'none',
})
await worker.setParameters({ tessedit_pageseg_mode: '11' })
const { data: page } = await worker.recognize(await buffer(process.stdin), {}, { text: false, tsv: true })
process.stdout.write(`${COLUMNS.join('\t')}\n${page.tsv}`, () => process.exit())
