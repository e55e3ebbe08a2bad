/*
 * Has the texts of the pictures translated in one request and keeps the result in the run under
 * the English text itself. A text that was translated before is therefore not sent again, while a
 * changed one is.
 */
import { recordIn, textIn } from '@/common/basics'
import type { StepControl } from '@/making/runs'
import { allShots } from '@/making/script'
import type { AutoDeps } from '../deps'
import type { AutoVideoManifest } from '../records'
import { askJsonWith, runTransport } from '../transport'

const SYSTEM =
  'Somebody who has ordered a film reads what its pictures show. Translate each text into plain German; names stay as they are. Answer with JSON alone: the same keys, each with its German text.'

/** Models are told in English what a picture shows; whoever releases it reads German. */
export async function tellInGerman(deps: AutoDeps, ctl: StepControl<AutoVideoManifest>): Promise<void> {
  const { storyboard, inGerman = {} } = ctl.state()
  const texts = [...new Set(allShots(storyboard!).map((shot) => shot.subjectAction || shot.action))]
  const fresh = texts.filter((text) => text && !inGerman[text])
  if (fresh.length === 0) return
  // Numbers from 1 tie each translation to its text; the lookup with at + 1 below has to count the
  // same way.
  const user = JSON.stringify(Object.fromEntries(fresh.map((text, at) => [String(at + 1), text])))
  const answer = await askJsonWith(runTransport(deps, ctl))?.({ system: SYSTEM, user })
  // A stop may have come during the request; then nothing more is told or kept.
  ctl.throwIfStopped()
  const said = recordIn(answer)
  const told = fresh.flatMap((text, at) => {
    const german = textIn(said[at + 1])
    return german ? [[text, german]] : []
  })
  // What did arrive is still kept, and the rest is asked for again at the next call.
  if (told.length < fresh.length)
    deps.tell({
      phase: 'warning',
      message:
        'Was die Bilder zeigen, steht in der Freigabe zum Teil auf Englisch: Das Sprachmodell hat es nicht übersetzt.',
    })
  if (told.length > 0) await ctl.keep({ inGerman: { ...inGerman, ...Object.fromEntries(told) } })
}
