/*
 * Draws the settings for a clip in space. A model is in space by nature, so it gets no switch and
 * its rows show at once; another clip shows them while its flag is set. Models also fill unset
 * values differently, with lights and shadows on and a highlight of 30. The rows built here write
 * their edits through changeProps.
 */
import { type ClipProps, clipPropertiesOf } from '@/common/project'
import { ClipPropertyRow, useClip } from '@/ui/editor/inspector'
import { rowsOf, SearchableSection } from '@/ui/editor/kit'

export function SpaceSection() {
  const { clip, changeProps } = useClip()
  const { props = {}, type } = clip
  const isModel = type === '3dModel'
  // The flag may sit on the clip or in its props. The merged result overrides the one in props
  // below, or the box could look unticked while the rows show.
  const isOn = isModel || Boolean(clip.enable3D || props.enable3D)
  const rows = rowsOf<ClipProps>({ ...props, enable3D: isOn }, changeProps)
  return (
    <SearchableSection title="3D" icon="deployed_code" defaultOpen={isOn}>
      {!isModel && rows.check('enable3D', 'Im Raum drehen')}
      {isOn && (
        <>
          {clipPropertiesOf('space').map((name) => (
            <ClipPropertyRow
              key={name}
              property={name}
              defaultValue={name === 'translateZ' ? Number(props.posZ ?? 0) : undefined}
            />
          ))}
          {rows.check('acceptsLights', 'Nimmt Licht an', isModel)}
          {rows.check('castsShadows', 'Wirft Schatten', isModel)}
          {rows.check('receivesShadows', 'Fängt Schatten', isModel)}
          {isModel && rows.color('materialColor', 'Farbe', '#cccccc')}
          {clipPropertiesOf('light')
            .filter((name) => name !== 'materialSpecular' || (props.acceptsLights ?? isModel))
            .map((name) => (
              <ClipPropertyRow
                key={name}
                property={name}
                defaultValue={name === 'materialSpecular' && isModel ? 30 : undefined}
              />
            ))}
        </>
      )}
    </SearchableSection>
  )
}
