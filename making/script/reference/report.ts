/**
 * Picks the parts a story needs out of a written report by its fixed headings. Everything is cut
 * by markdownSection, from a marker to the next line that matches an end pattern, and the parts of
 * the concept are cut from the concept alone. A missing heading gives empty text or an empty list,
 * so an incomplete report does not fail.
 */
const HEADING = /^\*\*[^*\n]+\*\*[ \t]*$/m

/** The text behind a marker, up to the next line of the end pattern. */
function markdownSection(text: string, marker: string, end: RegExp = HEADING): string {
  const at = text.indexOf(marker)
  if (at < 0) return ''
  const rest = text.slice(at + marker.length)
  // The search skips the first character behind the marker, and the cut adds that 1 back.
  const until = rest.slice(1).search(end)
  return (until < 0 ? rest : rest.slice(0, until + 1)).trim()
}

const SUBSECTION = /^### /m

/** "Scene 1 [0:00]: she opens the door / a letter falls" */
function sceneLine(section: string): string {
  const [heading = ''] = section.split('\n')
  // The list ends at the next unindented line that closes with a colon, such as "Where it is:".
  const items = markdownSection(section, 'What happens:', /^\S.*:[ \t]*$/m)
    .split('\n')
    .map((line) => line.replace(/^\s*- /, '').trim())
    .filter(Boolean)
    .slice(0, 4)
    .map((line) => line.replace(/^\s*\[[^\]]*\]\s*/, ''))
  const title = heading.trim().replace(/\s*\[[^\]]*\]/, '')
  return `${title}: ${items.join(' / ')}`.slice(0, 500)
}

export function readReport(markdown: string) {
  const concept = markdownSection(markdown, '**Concept**')
  const overall = markdownSection(concept, '### Overall concept', SUBSECTION)
  const place = /^- Place: (.*)$/m.exec(markdownSection(concept, '### Overall scene', SUBSECTION))?.[1] ?? ''
  return {
    transcript: markdownSection(markdown, '**Transcript**')
      .split('\n')
      .map((line) => line.trim())
      .filter((line) => /^\[\d/.test(line))
      .join('\n'),
    concept: overall
      .split('\n')
      .filter((line) => line.startsWith('- '))
      .slice(0, 3)
      .join('\n'),
    place: place.trim(),
    scenes: concept
      .split(/^### /m)
      .filter((section) => /^Scene \d/.test(section))
      .map(sceneLine),
    sound: markdownSection(markdown, '**Music and Sound**').slice(0, 1200),
  }
}
