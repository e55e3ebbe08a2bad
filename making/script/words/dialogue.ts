/*
 * Turns written dialogue into lines of speech or silent beats. List marks and bold stars are
 * removed first, then brackets around a whole line make it a beat, and a label before a colon may
 * name the speaker. Lines left without words are dropped.
 */
import type { Entity } from '../records'
import { characterIdForName, looksLikeName } from './characters'

interface DialogueLine {
  /** The speaker as written. */
  label: string | null
  speaker: string | null
  /** The words; for a moment without words, what happens. */
  text: string
  raw: string
  kind: 'speech' | 'beat'
  tone: string
}

const LABELLED = /^([^::]{1,60}?)\s*(?:\(([^()]*)\)\s*)?[::]\s*(.*)$/
const SILENT = /^[([]([^()[\]]*)[)\]]$/

function parseLine(raw: string, entities: readonly Entity[]): DialogueLine {
  const silent = SILENT.exec(raw)?.[1]
  if (silent !== undefined)
    return { label: null, speaker: null, text: silent.trim(), raw, kind: 'beat', tone: '' }
  const [, written = '', tone = '', words = ''] = LABELLED.exec(raw) ?? []
  const label = written.replace(/^["“”„'’‘]+|["“”„'’‘]+$/g, '').trim()
  // Punctuation that ends a sentence shows that the text before the colon is no label.
  if (label && !/[.!?…]/.test(label)) {
    const speaker = characterIdForName(label, entities)
    // A name that matches no entity keeps its label with a null speaker; if it doesn't look like a
    // name either, the whole line is speech, colon included.
    if (speaker || looksLikeName(label)) {
      const text = words.replace(/^["“”„«»]+|["“”„«»]+$/g, '').trim()
      return { label, speaker, text, raw, kind: 'speech', tone: tone.trim() }
    }
  }
  return { label: null, speaker: null, text: raw, raw, kind: 'speech', tone: '' }
}

/** A written dialogue line by line: "Kael (through his teeth): I said no." or "(He turns away.)" */
export const parseDialogueLines = (
  text: string | null | undefined,
  { entities = [] }: { entities?: readonly Entity[] } = {},
): DialogueLine[] =>
  (text ?? '')
    .split(/\r?\n/)
    .map((line) =>
      line
        .replace(/^[\s\-•*>]+/, '')
        .replaceAll('**', '')
        .trim(),
    )
    .filter(Boolean)
    .map((line) => parseLine(line, entities))
    .filter(({ text: words }) => words)
