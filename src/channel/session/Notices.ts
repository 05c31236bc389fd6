import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import type { CustomerFeature } from '../../account/rights/customerFeatures.ts';
import { ago } from '../../host/ago.ts';
import { quietly } from '../../network/quietly.ts';
import type { ChannelAction } from './SessionHooks.ts';
import { SessionPart } from './SessionPart.ts';

interface NoticeOptions {
  /** Only of interest while the connection is bad, and then once in a while. */
  aboutConnection?: boolean;
  /** Shown again however lately it was. */
  always?: boolean;
  /** The person can switch it off, as all that is about the connection. A refusal is always told. */
  isWarning?: boolean;
}

const seconds = 1000;

/** What the organisation allows, what the person is told about it, and what the organisation is told. */
export class Notices extends SessionPart {
  private readonly shownAt = new Map<string, number>();

  /** A refusal is told to the person. */
  allowsCustomerFeature(
    feature: CustomerFeature,
    noticeMessage = 'This feature is disabled by Customer policy.',
  ): boolean {
    const policy = CustomerFeaturePolicySnapshot.fromPrefs(this.session.store);
    const { allowed, reason } = (this.session.sos.isOn ? policy.forHelp : policy).decision(feature);
    if (!allowed) this.emitGuardrailNotice(reason, noticeMessage);
    return allowed;
  }

  emitGuardrailNotice(code: string, text: string, options: NoticeOptions = {}): void {
    const { aboutConnection, always, isWarning = aboutConnection } = options;
    if (isWarning && !this.session.store.getBoolValue('connection_warnings', true)) return;
    const { quality } = this.session.guardrails;
    if (aboutConnection && quality === 'online') return;
    const key = aboutConnection ? text : code;
    const now = Date.now();
    const since = ago(this.shownAt.get(key) ?? -Infinity);
    if (!always && since < (aboutConnection ? 300 : 120) * seconds) return;
    this.shownAt.set(key, now);
    this.shownAt.set(code, now);
    this.session.events.guardrailNotice.next({ text, quality, aboutConnection });
  }

  /** The caller doesn't wait for it. */
  recordAuditAction(action: ChannelAction): void {
    void quietly(() => this.session.hooks.recordAction(action));
  }
}
