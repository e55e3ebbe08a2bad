/*
 * Builds the whole report from a record. The record is cut once into one input for each section,
 * SECTIONS fixes titles and order, and built runs each writer so that an error becomes text in its
 * own section and the others still appear. A section with nothing to say is left out if it is
 * optional and otherwise reads "Not measured."; the format line closes the report.
 */
import type { Vdm2Record } from '@/common/analysis'
import { isRecord, messageOf } from '@/common/basics'
import { bullets } from './forms'
import { type ProseInputs, proseSectionInputs } from './inputs'
import { frame } from './sections/frame'
import { music, transcript } from './sections/heard'
import { look } from './sections/look'
import { breakdown, motion, standout, transitionsOf } from './sections/pace'
import { picture } from './sections/picture'
import { concept, hook } from './sections/told'
import { writing } from './sections/writing'

/** Changes with the wording, so that a reader knows which one it gets. */
const FORMAT = 'analysis-format: vdm2-prose-v3'

/**
 * Key lets the compiler check that a writer can take the input under that name. The returned body
 * takes all inputs, so that the entries of SECTIONS share one shape.
 */
const section = <Key extends keyof ProseInputs>(
  title: string,
  key: Key,
  body: (input: ProseInputs[Key]) => string,
  /** Without anything to say it falls out. */
  isOptional = false,
) => ({ title, isOptional, body: (inputs: ProseInputs) => body(inputs[key]) })

const notes = ({ record }: ProseInputs['notes']) =>
  bullets([
    `Not measured anywhere: ${transitionsOf(record.stages?.shots?.shots ?? []) ? '' : 'transition type, '}shot size, headroom, focus, typography style, brands, and whether non-speech audio is music.`,
    'Whether any writing on screen was added in the edit or was filmed in the room is not established, so no cut is proposed against it.',
  ])

const SECTIONS = [
  section('Transcript', 'transcript', transcript),
  section('Music and Sound', 'music', music, true),
  section('Concept', 'concept', concept),
  section('Hook', 'hook', hook),
  section('Frame and Background', 'frame', frame, true),
  section('What Is In The Picture', 'picture', picture, true),
  section('Look and Grade', 'look', look),
  section('Typography and On-Screen Text', 'type', writing),
  section('Motion, Transitions and Pacing', 'motion', motion),
  section('Shot-by-Shot Breakdown', 'breakdown', breakdown),
  section('Stretches That Differ from the Rest', 'standout', standout, true),
  section('Editing Notes', 'notes', notes),
]

function built(body: () => string): string {
  try {
    // Only line breaks are cut at the start: the spaces that open a labelled line are its indent
    // and have to stay.
    return body()
      .replace(/^[\r\n]+/, '')
      .trimEnd()
  } catch (error) {
    return `This section could not be built: ${messageOf(error)}`
  }
}

/** What an analysis found, in English prose for language models: what was measured, and what was not. */
export function buildProseReport(record: Vdm2Record): string {
  // Has to come before proseSectionInputs, which reads from the record outside built, where an
  // error would cost the whole report.
  if (!isRecord(record)) return `No record was supplied.\n\n${FORMAT}\n`
  const inputs = proseSectionInputs(record)
  const sections = SECTIONS.flatMap(({ title, isOptional, body }) => {
    // The message of a failed section is text too, so it is shown even where the section is
    // optional.
    const text = built(() => body(inputs)) || (isOptional ? '' : 'Not measured.')
    return text ? [`**${title}**\n\n${text}`] : []
  })
  return `${[...sections, FORMAT].join('\n\n')}\n`
}
