import { stableIdFromText } from './ids'

const shared =
  <Parts extends (string | number)[]>(prefix: string) =>
  (...parts: Parts) =>
    stableIdFromText([prefix, ...parts].join('|'))

/**
 * Ids of rows that two phones may make on their own, and then meet on one row. Other phones, the
 * cloud and the desktop application derive them in the same way, so these texts never change.
 */
export const sharedIds = {
  invoice: shared<[scheduleId: string, period: string]>('bill-inv'),
  /** `count` tells lines of one code apart, from 1. */
  invoiceLine: shared<[invoiceId: string, code: string, count: number]>('bill-line'),
  billReminder: shared<[invoiceId: string, step: number]>('bill-rem'),
  leaseEndReminder: shared<[leaseId: string]>('kos-lease-end'),
  tenantProfile: shared<[customerId: string]>('kos-profile'),
  fee: shared<[locationId: string, code: string]>('kos-fee'),
  /** The lease that renews another one. */
  renewal: shared<[leaseId: string]>('kos-renewal'),
  /** What a lease begins with: its schedule, the people by their customer id, "vehicle 1". */
  leasePart: shared<[leaseId: string, part: string]>('kos-lease-part'),
  inspection: shared<[leaseId: string, kind: string]>('kos-insp'),
  inspectionItem: shared<[inspectionId: string, code: string]>('kos-insp-item'),
  moveOut: shared<[leaseId: string]>('kos-moveout'),
  tokenReading: shared<[leaseId: string, day: string]>('kos-token'),
  /** What comes of a tenant's request. */
  linkProof: shared<[requestId: string]>('kos-proof'),
  linkAgreement: shared<[subject: string, subjectId: string, textHash: string]>('kos-agree'),
  linkTicket: shared<[requestId: string]>('kos-ticket'),
  linkTicketLog: shared<[requestId: string]>('kos-ticket-log'),
  linkTicketAnswer: shared<[requestId: string]>('kos-ticket-answer'),
  linkParcelClaim: shared<[requestId: string]>('kos-pkg-claim'),
  linkGuest: shared<[requestId: string]>('kos-guest'),
  /** The tenant's credit for what a bill needs no more of a payment, after what it had given before. */
  overpaid: shared<[paymentId: string, creditedIdr: number, overpaidIdr: number]>('bill-overpaid'),
  /** Takes it back where another phone had cancelled the payment. */
  overpaidBack: shared<[creditId: string]>('bill-overpaid-back'),
  /** The tenant's credit for what a guest paid who was called off. */
  guestRefund: shared<[saleId: string]>('kos-guest-back'),
  guardTask: shared<[requestId: string]>('kos-guard-task'),
  /** Given, or taken back, on a web page. */
  guardianConsent: shared<[requestId: string]>('kos-wali-consent'),
  guardianRevocation: shared<[requestId: string]>('kos-wali-revoke'),
  /** In the history of a ticket that nobody confirmed. */
  ticketClosing: shared<[ticketId: string, closeAt: string]>('kos-ticket-auto'),
  ticketCharge: shared<[ticketId: string]>('kos-ticket-charge'),
  facility: shared<[locationId: string, kind: string]>('kos-facility'),
  /** What a facility of that kind begins with, by its place in the list. */
  facilityTask: shared<[facilityId: string, index: number]>('kos-ftask'),
  facilityCheck: shared<[taskId: string, day: string]>('kos-fcheck'),
  /** Of points earned before that day. */
  pointExpiry: shared<[customerId: string, cutOffDay: string]>('loyalty-expiry'),
  sampleAnswer: shared<[announcementId: string, index: number]>('kos-sample-ack'),
}
