/*
 * Gives the shared search field its tenant label and passes on `useSearch`.
 */
import { SearchField, type SearchFieldProps } from '../../../ui/search'

export { useSearch } from '../../../ui/search'

export const TenantSearchField = (field: Omit<SearchFieldProps, 'label'>) => (
  <SearchField label="Cari nama, HP, atau kamar" {...field} />
)
