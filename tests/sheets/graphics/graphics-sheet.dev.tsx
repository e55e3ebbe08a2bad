/*
 * Shows the sheet scenes in a grid of four columns at 0.1 seconds, and puts the comparison and
 * player functions on the global object, where they can be called by name from outside the
 * modules.
 */
import { useState } from 'react'
import { SECOND } from '@/common/graphics/testing'
import { GraphicCompView } from '@/ui/render/graphics/view/GraphicCompView'
import { compareBlur } from './blur'
import { compareCompositors, compareEnlarged, compareSharpness } from './compare'
import { compareFarLetters } from './farLetters'
import { compareParts } from './parts'
import { playClip, playForeign, playWritten } from './player'
import { compareWithLottie } from './roundTrip'
import { sheetScenes } from './scenes'

Object.assign(globalThis, {
  compareBlur,
  compareCompositors,
  compareEnlarged,
  compareFarLetters,
  compareParts,
  compareSharpness,
  compareWithLottie,
  playClip,
  playForeign,
  playWritten,
})

/** What graphics can look like, side by side. */
export default function GraphicsSheetPage() {
  // The function itself is passed, not its result, so React builds the scenes for the first render
  // and keeps the same documents afterwards.
  const [scenes] = useState(sheetScenes)
  return (
    <main className="grid h-full grid-cols-4 gap-3 overflow-auto bg-panel p-3 text-xs">
      {scenes.map(({ name, doc, compId }) => (
        <figure key={name}>
          <GraphicCompView doc={doc} compId={compId} time={0.1 * SECOND} />
          <figcaption className="mt-1 text-muted">{name}</figcaption>
        </figure>
      ))}
    </main>
  )
}
