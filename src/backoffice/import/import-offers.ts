/*
 * Works out from the store's permissions, at each call, which kinds of import are open and which
 * columns a guide lists. A refused kind stays in the list, with mayImport false.
 */
import type { StoreService } from '../../store/store-service'
import { type ImportKind, importColumnsFor, importKinds, offeredImportKinds } from './import-kinds'

/** What can be brought in, and by whom. */
export const importOffers = (store: StoreService) =>
  offeredImportKinds.map((kind) => ({
    kind,
    mayImport: store.hasPermission(importKinds[kind].permission),
  }))

export const importGuideColumns = (store: StoreService, kind: ImportKind) =>
  importColumnsFor(kind, store.hasPermission('purchasing.view'))
