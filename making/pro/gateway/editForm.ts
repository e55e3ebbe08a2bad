/*
 * Turns the options of one edit run into the ordered list of form fields that is posted to the
 * gateway. buildProEditForm first settles whether the run brings its videos, then pushes one field
 * after another, so the order of its statements is the order of the form. Videos the gateway holds
 * already are named in a staged_files field, the others travel as files. Options that are empty or
 * do not fit are left out without an error; only a first run without a reference or style is
 * refused.
 */
import { fileField, jsonFile, nameOf, textField } from './fields'
import type { GatewayFile, GatewayForm, ProEditOptions } from './types'

const MP4 = 'video/mp4'
const MARKDOWN = 'text/markdown'

/** The name under which the gateway holds a copy of a local file already; null when it has none. */
const stagedBlobFor = (path: string | null | undefined): string | null =>
  (path && globalThis.desktopApi?.remote?.stagedBlob(path)) || null

/** Either one for each target or none at all: the gateway reads them by their place. */
const wholeList = <Entry>(list: readonly (Entry | null | undefined)[] | undefined, count: number) =>
  list && list.length > 0 && (count === 0 || list.length === count) && list.every(Boolean)
    ? (list as readonly Entry[])
    : []

/**
 * An empty prompt counts as none. A follow-up then says 'ok', while a first run, or a follow-up
 * with narration, says 'Edit the video', so the field always has words in it.
 */
function promptOf({ prompt, parentRequestId, narration }: ProEditOptions): string {
  if (prompt) return prompt
  return parentRequestId && !narration ? 'ok' : 'Edit the video'
}

interface Video {
  file: GatewayFile
  name: string
  /** The copy that the gateway has already. */
  blob: string | null
}

/**
 * A name from uploadNames goes before the file's own; the last resort counts from one, so a
 * nameless first video is 'target 1.mp4'.
 */
function targetsOf({ targetVideos = [], uploadNames, sourcePaths }: ProEditOptions): Video[] {
  const targets = targetVideos.filter((file) => file != null)
  return targets.map((file, index) => ({
    file,
    name: uploadNames?.[index] || nameOf(file, `target ${index + 1}.mp4`),
    blob: stagedBlobFor(sourcePaths?.targets?.[index]),
  }))
}

/**
 * For the reference a staged copy goes before the video, and the video before the style, so at
 * most one of them is sent.
 */
async function videoFields(options: ProEditOptions, targets: readonly Video[]): Promise<GatewayForm> {
  const { referenceVideo, referenceStyle, sourcePaths } = options
  const blob = stagedBlobFor(sourcePaths?.reference)
  const name = referenceVideo ? nameOf(referenceVideo, 'reference.mp4') : 'reference.mp4'
  const staged = targets.filter((target) => target.blob)
  const reference = blob
    ? []
    : referenceVideo
      ? [await fileField('reference_video', referenceVideo, name, MP4)]
      : referenceStyle
        ? [await fileField('reference_style', referenceStyle, 'style_pack.json')]
        : []
  const sent = targets.filter((target) => !target.blob)
  // The files are prepared side by side, but Promise.all keeps the order of its input, so they
  // stay in the order of the targets.
  const files = await Promise.all(
    sent.map((target) => fileField('target_video', target.file, target.name, MP4)),
  )
  if (!blob && staged.length === 0) return [...reference, ...files]
  // Spreading false or null adds nothing: a key stands here only when a copy of that kind exists.
  const there = {
    ...(staged.length > 0 && {
      target_video: staged.map((target) => ({ blob: target.blob, name: target.name })),
    }),
    ...(blob && { reference_video: { blob, name } }),
  }
  return [...reference, ...files, textField('staged_files', JSON.stringify(there))]
}

/** What a run asks the gateway, in the order in which the gateway reads it. */
export async function buildProEditForm(options: ProEditOptions): Promise<GatewayForm> {
  const { parentRequestId, referenceVideo, referenceStyle, resendVideos, narration, research } = options
  const hasReference = Boolean(referenceVideo || referenceStyle)
  if (!parentRequestId && !hasReference) throw new Error('a reference video (or a saved style) is required')
  const targets = targetsOf(options)
  // A first run brings its videos in any case. A follow-up does so only when asked to, and then
  // needs a reference and at least one target as well.
  const bringsVideos = !parentRequestId || (resendVideos && hasReference && targets.length > 0)

  const form: GatewayForm = [textField('prompt', promptOf(options))]
  const addFile = async (
    field: string,
    file: GatewayFile | null | undefined,
    name: string,
    type?: string,
  ) => {
    if (file) form.push(await fileField(field, file, name, type))
  }
  const addText = (field: string, value: string | null | undefined | false) => {
    if (value) form.push(textField(field, value))
  }
  // An array is an object too, but would be written as a list, so it is dropped like null.
  const addRecord = (field: string, value: object | null | undefined) =>
    addText(field, value && !Array.isArray(value) && JSON.stringify(value))

  if (bringsVideos) form.push(...(await videoFields(options, targets)))
  else if (narration) for (const { file, name } of targets) await addFile('target_video', file, name, MP4)
  await addFile('reference_analysis', options.referenceAnalysis, 'vdm2.json')
  // With two targets and one analysis nothing is sent, since that one could be read as belonging
  // to the wrong video. The number in the name is the place, from one.
  for (const [index, file] of wholeList(options.targetAnalyses, targets.length).entries())
    await addFile('target_analysis', file, `target-${index + 1}-vdm2.json`)
  await addFile('reference_report', options.referenceReport, 'vdm2-report.md', MARKDOWN)
  for (const [index, file] of wholeList(options.targetReports, targets.length).entries())
    await addFile('target_report', file, `target-${index + 1}-vdm2-report.md`, MARKDOWN)
  addText('analysis_source', options.analysisSource)
  const { referencePictureBox: box, projectState: state } = options
  await addFile('reference_picture_box', box && jsonFile(box), 'picture_box.json')
  await addFile('project_state', state?.tracks.length ? jsonFile(state) : null, 'state.json')
  // Research of nothing but spaces is trimmed to nothing and leaves no field.
  addText('research', research?.trim())
  addText('clips', options.clips === 'generated' && 'generated')
  addRecord('narration', narration)
  // Sent in every form; a missing option counts as true. It has to be text here, because addText
  // would drop a plain false.
  addText('auto', options.auto === false ? 'false' : 'true')
  addRecord('saved_ids', options.savedIds)
  if (parentRequestId) {
    addText('parent_request_id', parentRequestId)
    const { answers } = options
    // A follow-up carries answers even when there are none: the empty record becomes '{}', which
    // addText lets through.
    addRecord('answers', answers && !Array.isArray(answers) ? answers : {})
  }
  return form
}
