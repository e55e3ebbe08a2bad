import { SHAPE_TYPES, type ShapeType } from '@/common/project'
import { showsComposition } from '@/common/timeline'
import { MenuButton, menuItem, useOneStop } from '@/ui/shell/kit'
import { insertedComposition } from '../drops/insertedComposition'
import { shapeActions } from '../drops/shapeClip'
import { useStage } from '../stage'

const LOOK = { iconSize: 16, size: 'xs', align: 'left' } as const

/** Puts shapes and whole compositions at the playhead. */
export function InsertMenus() {
  const { editor } = useStage()
  const bar = useOneStop()
  const time = () => editor.playhead.getEditTime()
  const compositionEntries = () => {
    const { compositions, activeCompositionId } = editor.getState()
    const others = compositions.filter(
      (one) => one.id !== activeCompositionId && !showsComposition(one, activeCompositionId, compositions),
    )
    if (!others.length) return [{ label: 'Keine anderen Kompositionen', disabled: true }]
    return others.map(({ id, name }) =>
      menuItem(name, 'layers', () => editor.apply(insertedComposition(editor.getState(), id, time()))),
    )
  }
  return (
    <div ref={bar} className="flex items-center">
      <MenuButton
        title="Form einfügen"
        icon="category"
        {...LOOK}
        entries={[
          ...Object.entries(SHAPE_TYPES).map(([type, { name, icon }]) =>
            menuItem(name, icon, () =>
              editor.apply(shapeActions(editor.getState(), type as ShapeType, time())),
            ),
          ),
          'divider',
          menuItem('Fertige Formen…', 'templates', () => editor.setShowShapeGallery(true)),
        ]}
      />
      <MenuButton title="Komposition einfügen" icon="layers" {...LOOK} entries={compositionEntries} />
    </div>
  )
}
