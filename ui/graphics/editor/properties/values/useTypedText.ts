export { useTypedText } from '@/ui/shell/kit'
