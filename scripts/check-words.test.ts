/*
 * Feeds small sources to the word check and looks at the one message, or none, that comes back.
 */
import { expect, test } from 'vitest'
import { wordFaults } from './check-words.mjs'

test.each([
  ['a text with another word', "say('Der Track ist gesperrt.')", 'Spur'],
  ['a text that takes something in', `say(\`Auf der Festplatte fehlen \${size}.\`)`, 'Datenträger'],
  ['a text of several lines', 'const a = <p>\n  Ordner für Auto-Edit\n  Projekte\n</p>', 'Auto-Edit-Projekt'],
  ['a count', 'const a = isKeyed && <span>{keys.length} Keyframes</span>', 'counted'],
  ['a count of any', 'const a = n > 0 && <p>{n} Clips fehlen</p>', 'counted'],
  ['a count that has thought of one', `const a = n === 1 ? 'Ein Clip' : \`\${n} Clips\``, null],
  ['a text that stays', "const label = 'Track umbenennen'", null],
  ['code and comments', '// Der Track "Festplatte"\nconst Track = Inspector', null],
])('%s', (_, source, word) => {
  // The name ends in x, so the samples are parsed as TSX.
  const faults = wordFaults('ui/a.tsx', source)
  if (word) expect(faults).toEqual([expect.stringMatching(`^ui/a.tsx:1: say .*${word}`)])
  else expect(faults).toEqual([])
})
