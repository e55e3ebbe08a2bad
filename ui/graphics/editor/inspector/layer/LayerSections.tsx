/*
 * Holds the inspector sections for a single layer: the form of a shape, the text with its font
 * values, and the masks. Each picks its rows out of the layer by property path and hands them to
 * the shared lines, which take the command runner and the lock from the form context. The source
 * text goes another way, through its own field and a setter bound to one path.
 */
import { childGroups, findGroup, type GraphicLayer } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { Icon, SmallIconButton } from '@/ui/shell/kit'
import { alikePlaces, RowValue, setOnTargets } from '../../properties'
import { useForm } from '../shared/FormContext'
import { Lines } from '../shared/MultiLayerParamRow'
import { SourceTextArea } from './SourceTextArea'
import { lineAt, maskLines, shapeForm } from './sections'

const SubHeading = ({ children }: { children: string }) => (
  <h4 className="mt-1 font-medium text-[11px] text-muted">{children}</h4>
)

/**
 * shapeForm has already dropped groups without rows, so no heading stands alone. The size group
 * has no heading and gets the empty key, which stays unique because the other groups all have one.
 */
export const FormSection = ({ layer }: { layer: GraphicLayer }) => (
  <CollapsibleSection title="Form" icon="category">
    {shapeForm(layer).map(({ heading, lines }) => (
      <div key={heading ?? ''}>
        {heading && <SubHeading>{heading}</SubHeading>}
        <Lines lines={lines} layers={[layer]} />
      </div>
    ))}
    <p className="flex items-center gap-1.5 text-[11px] text-muted">
      <Icon name="view_timeline" size={14} />
      Weitere Inhalte in der Zeitleiste
    </p>
  </CollapsibleSection>
)

export function TextSection({ layer }: { layer: GraphicLayer }) {
  const { compId, run, getDoc, locked } = useForm()
  // lineAt gives an empty list when the layer has no such property; content is then undefined and
  // the text area is left out.
  const [content] = lineAt(layer, 'text/content')
  const set = setOnTargets(compId, [{ layerId: layer.id, path: 'text/content' }], run, getDoc)
  // Draws a value without the stopwatch and keyframe buttons of the shared rows. The left padding
  // of 24 px equals their 20 px stopwatch column plus the 4 px gap, so the values line up.
  const withoutKeys = (path: string) =>
    lineAt(layer, path).map((row) => (
      <div key={path} className="flex min-h-8 items-center gap-1 pr-12 pl-6">
        <RowValue
          {...{ row, compId, run, getDoc }}
          places={() => alikePlaces(layer, path, [layer])}
          disabled={locked}
        />
      </div>
    ))
  return (
    <CollapsibleSection title="Text" icon="title">
      {content && <SourceTextArea property={content.prop} set={set} locked={locked} />}
      <div>
        {withoutKeys('text/font')}
        <Lines lines={lineAt(layer, 'text/size')} layers={[layer]} />
        {withoutKeys('text/weight')}
        <Lines lines={lineAt(layer, 'text/color')} layers={[layer]} />
      </div>
    </CollapsibleSection>
  )
}

/**
 * The match name of a mask is its id, both in the delete command and in the path its rows are read
 * from. The name is only shown, so two masks may share one.
 */
export function MaskSection({ layer }: { layer: GraphicLayer }) {
  const { compId, run, locked } = useForm()
  const masks = childGroups(findGroup(layer.root, 'masks'))
  return (
    <CollapsibleSection title="Masken" icon="ink_highlighter" badge={masks.length || undefined}>
      {masks.length === 0 && (
        <p className="text-muted text-xs">Keine Masken. Zeichne eine mit dem Maskenwerkzeug (M).</p>
      )}
      {masks.map(({ matchName: maskId, name }) => (
        <div key={maskId}>
          <div className="flex items-center justify-between">
            <SubHeading>{name}</SubHeading>
            <SmallIconButton
              icon="delete"
              iconSize={16}
              title="Maske löschen"
              aria-label={`${name} löschen`}
              disabled={locked}
              onClick={() => run('mask.delete', { compId, layerId: layer.id, maskId })}
            />
          </div>
          <Lines lines={maskLines(layer, maskId)} layers={[layer]} />
        </div>
      ))}
    </CollapsibleSection>
  )
}
