export * from './aspectRatios'
export * from './buttons'
export {
  BUTTON_SIZES,
  BUTTON_VARIANTS,
  type ButtonSize,
  type ButtonVariant,
  cx,
  FIELD_LABEL_CLASS,
  FLOATING_CLASS,
  GRID4_CLASS,
  GRID6_CLASS,
  ICON_BUTTON_SIZES,
  type IconButtonSize,
  inputClass,
} from './classes'
export { copyToClipboard } from './clipboard'
export * from './dialog/footer'
export { isModalOpen } from './dialog/layers'
export { MODAL_SIZES, Modal, type ModalProps } from './dialog/Modal'
export { SideDrawer, type SideDrawerProps } from './dialog/SideDrawer'
export { formatElapsed, useSecondTicker } from './elapsed'
export * from './feedback'
export * from './form/choices'
export { Dropdown, type DropdownOption, type DropdownProps, drawIcon, type IconLike } from './form/Dropdown'
export { InlineNumberField, type InlineNumberFieldProps } from './form/InlineNumberField'
export { SearchablePicker, type SearchablePickerProps } from './form/SearchablePicker'
export { SearchField, type SearchFieldProps } from './form/SearchField'
export { SelectField, type SelectFieldProps } from './form/SelectField'
export { Slider, type SliderProps, SliderTrack, type SliderTrackProps } from './form/Slider'
export { logSliderPosition, logSliderValue } from './form/sliderScale'
export { type SliderValue, type SliderValueOptions, useSliderValue } from './form/useSliderValue'
export { type Throttled, throttle, useThrottledCallback } from './form/useThrottledCallback'
export * from './headers'
export { Icon, type IconProps } from './icons/Icon'
export { ICON_NAMES, iconGlyphName } from './icons/names'
export { cleanupVideoElement } from './media/cleanupVideoElement'
export * from './media/lightbox'
export { ExpandButton, VideoPreviewBox, type VideoPreviewBoxProps } from './media/VideoPreviewBox'
export {
  ContextMenu,
  MenuButton,
  MenuDivider,
  type MenuEntry,
  MenuHeading,
  type MenuItem,
  MenuPopover,
} from './popover/Menu'
export { PopoverSurface, type PopoverSurfaceProps } from './popover/Popover'
export { type AnchorRect, type PopoverPosition, placePopover } from './popover/placement'
export { type Popover, type PopoverOptions, usePopoverPosition } from './popover/usePopoverPosition'
export * from './tabs'
