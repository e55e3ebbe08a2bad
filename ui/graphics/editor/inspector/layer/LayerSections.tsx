import { useMemo } from 'react'
import { childGroups, findGroup, type GraphicLayer } from '@/common/graphics'
import { CollapsibleSection } from '@/ui/editor/kit'
import { Icon, SmallIconButton } from '@/ui/shell/kit'
import {
  FontRow,
  type PropertyRow,
  propertyRowsOf,
  setOnTargets,
  textFontEdits,
  WeightRow,
} from '../../properties'
import { useForm } from '../shared/FormContext'
import { Lines } from '../shared/MultiLayerParamRow'
import { SourceTextArea } from './SourceTextArea'
import { lineAt, maskLines, shapeForm } from './sections'

const SubHeading = ({ children }: { children: string }) => (
  <h4 className="mt-1 font-medium text-[11px] text-muted">{children}</h4>
)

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
  const fonts = useMemo(() => textFontEdits(run, getDoc), [run, getDoc])
  const rows = propertyRowsOf(layer)
  const row = (field: string) => rows.find(({ path }) => path === `text/${field}`) as PropertyRow | undefined
  const [content, font, weight] = [row('content'), row('font'), row('weight')]
  const set = setOnTargets(compId, [{ layerId: layer.id, path: 'text/content' }], run, getDoc)
  const indented = 'flex min-h-8 items-center gap-1 pr-12 pl-6'
  return (
    <CollapsibleSection title="Text" icon="title">
      {content && <SourceTextArea property={content.prop} set={set} locked={locked} />}
      <div>
        {font && (
          <div className={indented}>
            <FontRow
              property={font.prop}
              name={font.name}
              locked={locked}
              onPick={(name) => void fonts.pickFont(compId, [layer.id], name)}
            />
          </div>
        )}
        <Lines lines={lineAt(layer, 'text/size')} layers={[layer]} />
        {weight && (
          <div className={indented}>
            <WeightRow
              property={weight.prop}
              name={weight.name}
              fontProp={weight.fontProp}
              locked={locked}
              onPick={(value) => void fonts.pickWeight(compId, [layer.id], value)}
            />
          </div>
        )}
        <Lines lines={lineAt(layer, 'text/color')} layers={[layer]} />
      </div>
    </CollapsibleSection>
  )
}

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
