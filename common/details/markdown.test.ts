/*
 * Checks the rendered Markdown of a small series, partly after a rename through `withNewLooks` or
 * a death through `applyDetailsPatch`. The shared series is never changed in place: each case
 * derives its own record from it.
 */
import { describe, expect, it } from 'vitest'
import {
  applyDetailsPatch,
  normalizeProjectDetails,
  projectDetailsForPrompt,
  renderProjectDetailsMarkdown,
  withNewLooks,
} from './index'

const series = normalizeProjectDetails({
  title: 'Piraten',
  characters: [{ name: 'Änne Bär', appearance: 'rotes Haar' }],
  places: [{ name: 'Hafen' }],
})

describe('the text of project details', () => {
  it('says who is meant where older texts have another name', () => {
    const edited = { ...series, characters: [{ ...series.characters[0]!, name: 'Anna Bär' }] }
    const { characters } = withNewLooks(series, edited)
    expect(renderProjectDetailsMarkdown({ characters })).toContain('- **Hieß früher:** Änne Bär')
    // Renaming back turns the list round: "Anna Bär" becomes a former name, and "Änne Bär" drops
    // out because it is the current one again.
    const back = withNewLooks(
      { ...series, characters },
      { ...series, characters: [{ ...characters[0]!, name: 'Änne Bär' }] },
    )
    expect(back.characters[0]!.formerNames).toEqual(['Anna Bär'])
  })

  it('names what is missing and marks the dead', () => {
    const dead = applyDetailsPatch(
      series,
      { characters: [{ name: 'Änne Bär', status: { state: 'tot' } }] },
      { episode: 3 },
    )
    const text = renderProjectDetailsMarkdown(dead)
    expect(text).toContain('### Änne Bär †\n- **ID:** anne-bar\n- **Status:** tot (seit Folge 3)')
    expect(text).toContain('## 5. Objekte\n\n_Noch keine._\n\n## 6.')
    // The name appears twice: once as the subject, and once in the text that the patch composes
    // when the status has no note.
    expect(text).toContain('- Folge 3 · **tod** · Änne Bär: Änne Bär: lebt → tot.')
    expect(text).not.toContain('\n\n\n')
  })

  it('is cut for a prompt only when it is too long', () => {
    const whole = projectDetailsForPrompt(series)
    expect(projectDetailsForPrompt(series, { maxChars: whole.length })).toBe(whole)
    const cut = projectDetailsForPrompt(series, { maxChars: whole.length - 1 })
    // One character too many already cuts 200 more for the closing remark, hence `length - 1 -
    // 200`.
    expect(cut.startsWith(`${whole.slice(0, whole.length - 201)}\n\n_(gekürzt`)).toBe(true)
  })
})
