import type { Picture } from '@/common/media'
import type { StepControl } from '@/making/runs'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { type JudgeExpectation, type PictureFault, pictureJudge } from './judge'

/** Grey levels: a picture is black when it is as dark as this and nothing in it is brighter by as much. */
const BLACK = 8

export const BLANK: PictureFault = { reason: 'kam schwarz zurück (ComfyUI-Modus wird geprüft)', fix: '' }

/** Looks at every picture that a run draws. */
export function createPictureCheck(
  { measureStill, vision }: Pick<AutoDeps, 'measureStill' | 'vision'>,
  ctl: Pick<StepControl<AutoVideoManifest>, 'keep' | 'throwIfStopped'>,
  onNotice: (text: string) => void,
) {
  const judge = vision ? pictureJudge({ ...vision, onNotice }) : null
  let blanks = 0

  /** Whether a model has given up; whatever can't be measured is no black picture. */
  async function isBlank(picture: Picture) {
    const measured = await measureStill?.(picture).catch(() => null)
    const isBlack = Boolean(
      measured && measured.mean < BLACK && Math.max(...Array.from(measured.thumb)) - measured.mean < BLACK,
    )
    if (isBlack) blanks++
    return isBlack
  }

  return {
    isBlank,
    async reject(picture: Picture, expectation: JudgeExpectation | null, label: string) {
      if (await isBlank(picture)) return BLANK
      const fault = expectation && (await judge?.judge(picture, expectation, { label }))
      ctl.throwIfStopped()
      return fault ?? null
    },
    async close() {
      const notes = judge?.record() ?? []
      await ctl.keep(({ blankStills = 0, judged = [] }) => ({
        blankStills: blankStills + blanks,
        ...(judge && { judged: [...judged, ...notes] }),
      }))
      blanks = 0
    },
  }
}

export type PictureCheck = ReturnType<typeof createPictureCheck>
