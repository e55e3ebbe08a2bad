export * from './buttons'
export {
  BUTTON_SIZES,
  BUTTON_VARIANTS,
  cx,
  FIELD_LABEL_CLASS,
  ICON_BUTTON_SIZES,
  inputClass,
} from './classes'
export { leavesKeysAfterClick } from './clickedWidget'
export { copyToClipboard } from './clipboard'
export { leaveKeysToComposition } from './compositionKeys'
export * from './dialog/footer'
export { isModalOpen } from './dialog/layers'
export { Modal } from './dialog/Modal'
export { SideDrawer } from './dialog/SideDrawer'
export { whileHeld } from './drops'
export { formatElapsed, useSecondTicker } from './elapsed'
export { useElementWidth } from './elementWidth'
export * from './feedback'
export * from './form/choices'
export { Dropdown, type DropdownOption } from './form/Dropdown'
export { InlineNumberField } from './form/InlineNumberField'
export { leaveBeforePress } from './form/leaveBeforePress'
export { NumberInput } from './form/NumberInput'
export { SearchablePicker } from './form/SearchablePicker'
export { SearchField } from './form/SearchField'
export { ChoiceRow, SelectField } from './form/SelectField'
export { Slider, SliderTrack } from './form/Slider'
export { logSliderPosition, logSliderValue } from './form/sliderScale'
export { isTypingTarget, NAVIGATION_KEYS } from './form/typing'
export { useSliderValue } from './form/useSliderValue'
export { useThrottledCallback } from './form/useThrottledCallback'
export * from './headers'
export { Icon } from './icons/Icon'
export { iconGlyphName } from './icons/names'
export { cleanupVideoElement } from './media/cleanupVideoElement'
export * from './media/lightbox'
export { ExpandButton, VideoPreviewBox } from './media/VideoPreviewBox'
export { oneStop, useOneStop } from './oneStop'
export {
  ContextMenu,
  MenuButton,
  MenuDivider,
  type MenuEntry,
  MenuHeading,
  type MenuItem,
  MenuPopover,
} from './popover/Menu'
export { PopoverSurface } from './popover/Popover'
export { placePopover } from './popover/placement'
export { usePopoverPosition } from './popover/usePopoverPosition'
export * from './ScrollRow'
export * from './tabs'
