/*
 * Maps effect ids to the graph that edits their curves, behind one shared signature: the effect's
 * params go in, and setParam takes a parameter name with its new value.
 */
import type { ComponentType } from 'react'
import type { Point } from '@/common/project'
import { type CurveChannel, HueCurveEditor, RgbCurvesEditor } from '@/ui/editor/colour'

interface CurveEditorProps {
  params: Record<string, unknown>
  setParam: (name: string, value: unknown) => void
}

const TONE_CHANNELS: readonly CurveChannel[] = [
  { id: 'masterPoints', name: 'Alle Farben', color: '#ffffff' },
  { id: 'redPoints', name: 'Rot', color: '#ef4444' },
  { id: 'greenPoints', name: 'Grün', color: '#22c55e' },
  { id: 'bluePoints', name: 'Blau', color: '#3b82f6' },
]

/** Effects whose curves are drawn in one graph instead of row by row, by their id. */
export const CURVE_EDITORS: Readonly<Record<string, ComponentType<CurveEditorProps>>> = {
  // Channel ids double as parameter names: getPoints('redPoints') reads params.redPoints, which
  // may be undefined.
  curves: ({ params, setParam }) => (
    <RgbCurvesEditor
      channels={TONE_CHANNELS}
      getPoints={(channel) => params[channel] as Point[] | undefined}
      onCurveChange={setParam}
    />
  ),
  hueCurves: ({ params, setParam }) => <HueCurveEditor curves={params} onChange={setParam} />,
}
