import { generateId } from '@/common/basics'
import { layClip } from '@/common/editing'
import { emptyTrack, type TimelineClip } from '@/common/project'
import { freeInFront } from '@/common/timeline'
import type { FileImport } from '@/ui/editor/features'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { loadModelFromFile } from './load'
import type { ModelData } from './types'

const SECONDS = 5
const TRACK = '3D Models'

/**
 * The notice is meant for the moment of import, so it is taken out and does not get into the
 * clip's data.
 */
export const modelClip = ({ notice: _, ...modelData }: ModelData, start: number): TimelineClip => ({
  id: generateId('m3d'),
  title: modelData.name,
  type: '3dModel',
  start,
  duration: SECONDS,
  enable3D: true,
  modelData,
  props: {
    posX: 0,
    posY: 0,
    posZ: 0,
    rotationX: 0,
    rotationY: 0,
    rotation: 0,
    scale: 100,
    scaleX: 100,
    scaleY: 100,
    scaleZ: 100,
    opacity: 100,
    materialColor: '#cccccc',
    materialSpecular: 30,
    materialShininess: 32,
    castsShadows: true,
    receivesShadows: true,
  },
})

/** A model stands before the film, at the playhead, beside other models where there is room. */
export async function importModelFile(
  { start, ...file }: Parameters<FileImport['run']>[0],
  editor: Pick<EditorContextValue, 'apply' | 'getState'>,
): Promise<void> {
  // A refused file throws here, before the editor has been touched.
  const model = await loadModelFromFile(file)
  const clip = modelClip(model, start)
  const known = freeInFront(editor.getState(), clip, ({ name }) => name === TRACK)
  const track = known ?? emptyTrack({ id: generateId('t_3d'), name: TRACK, type: 'video' })
  const laid = layClip({ track, isNew: !known }, clip)
  const label = '3D-Modell importiert'
  editor.apply([...laid, { type: 'SELECT_CLIP', payload: clip.id }], { label, apart: true })
  if (model.notice) globalToast.warning(`${file.name}: ${model.notice}`)
}
