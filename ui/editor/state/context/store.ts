export * from '@/ui/shell/store'
