export { Button, type ButtonProps, type ButtonSize, type ButtonTone } from './buttons/button.tsx';
export { IconButton, type IconButtonProps } from './buttons/icon-button.tsx';
export { Menu, type MenuItem, type MenuProps } from './buttons/menu.tsx';
export { joinClassNames } from './class-names.ts';
export { ConfirmDialog, type ConfirmDialogProps } from './dialogs/confirm-dialog.tsx';
export { DialogForm, type DialogFormProps } from './dialogs/dialog-form.tsx';
export { Modal, type ModalProps, type ModalSize } from './dialogs/modal.tsx';
export { useModalFocusTrap } from './dialogs/use-modal-focus-trap.ts';
export { CheckboxCard, type CheckboxCardProps } from './fields/checkbox-card.tsx';
export { DateField, type DateFieldProps } from './fields/date-field.tsx';
export { Field, type FieldProps } from './fields/field.tsx';
export { FormErrorSummary, type FormErrorSummaryProps } from './fields/form-error-summary.tsx';
export { FormSection } from './fields/form-section.tsx';
export { HiddenFileInput, type HiddenFileInputProps } from './fields/hidden-file-input.tsx';
export { Input, type InputProps } from './fields/input.tsx';
export { MoneyField, type MoneyFieldProps } from './fields/money-field.tsx';
export { NumberedFields, type NumberedFieldsProps } from './fields/numbered-fields.tsx';
export { PlainButton, PlainInput, PlainSelect, PlainTextarea } from './fields/plain-controls.tsx';
export { SearchInput, type SearchInputProps } from './fields/search-input.tsx';
export { Select, type SelectOption, type SelectProps } from './fields/select.tsx';
export { Textarea, type TextareaProps } from './fields/textarea.tsx';
export { useTypedText } from './fields/typed-text.ts';
export { type ReferenceRange, VitalSignField, type VitalSignFieldProps } from './fields/vital-sign-field.tsx';
export { Avatar, type AvatarProps } from './figures/avatar.tsx';
export { Badge, type BadgeProps, StatusMark, type StatusMarkProps } from './figures/badge.tsx';
export { Chip, type ChipProps } from './figures/chip.tsx';
export { Fact, Facts } from './figures/facts.tsx';
export { type Figure, FigureRow, type FigureRowProps } from './figures/figure-row.tsx';
export { MetricCard, type MetricCardProps } from './figures/metric-card.tsx';
export { QuantityBar } from './figures/quantity-bar.tsx';
export * from './focus/focus.ts';
export { WhatsAppIcon } from './icons.tsx';
export * from './layout/containers.tsx';
export { FootBar, type FootBarProps } from './layout/foot-bar.tsx';
export { Page, PageHeader, type PageHeaderProps, type PageProps } from './layout/page.tsx';
export {
  ListAndRecord,
  type ListAndRecordProps,
  RecordDetail,
  type RecordDetailProps,
} from './layout/record.tsx';
export { Section, type SectionProps, SupportingPanel } from './layout/section.tsx';
export { SurfaceCard, type SurfaceCardProps } from './layout/surface-card.tsx';
export { Segments, type SegmentsProps } from './navigation/segments.tsx';
export { type Step, Steps, type StepsProps } from './navigation/steps.tsx';
export { Tabs, type TabsProps } from './navigation/tabs.tsx';
export { LoadingWorklist, type LoadingWorklistProps, LoadingWorkspace } from './states/loading.tsx';
export * from './states/messages.tsx';
export { Skeleton, SkeletonCard, type SkeletonProps } from './states/skeleton.tsx';
export { Spinner } from './states/spinner.tsx';
export type { Column, ColumnKind, RowSummary, TableSort } from './table/columns.ts';
export { DataTable, type DataTableProps, type RowTicks } from './table/data-table.tsx';
export { RowGap } from './table/row-gap.tsx';
export { useRowWindow } from './table/use-row-window.ts';
export { Toast } from './toasts/toast.tsx';
export * from './toasts/toast-bus.ts';
export { ToastStack } from './toasts/toast-stack.tsx';
export type { AlertTone, StatusTone } from './tones.tsx';
export { ToneMark, toneClass } from './tones.tsx';
