import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { LocationTelemetryDecision } from '../../account/rights/LocationTelemetryPolicy.ts';
import { locationDecision } from '../../account/rights/locationDecision.ts';
import type { PositionFix } from '../../host/PositionFix.ts';
import { readPosition } from '../../host/readPosition.ts';
import { quietly } from '../../network/quietly.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ReceiveUsersLocations } from '../records/ReceiveUsersLocations.ts';
import { StayPart } from './StayPart.ts';

/** Where this person is, for the channel, and where the others are. */
export class LocationSharing extends StayPart {
  /** While this person calls for help, `SosPlace` alone tells it. */
  sendLocation(fix: PositionFix): void {
    if (!this.session.sos.isOn) this.tell(fix);
  }

  /** Somebody calls for help: that waits for no pace. */
  tellForSos(fix: PositionFix): void {
    this.tell(fix, { isPaced: false });
  }

  /** For those who have just come, or may have missed it. Says nothing when something speaks against it. */
  async sharePositionIfEverythingAllows(): Promise<void> {
    await quietly(async () => {
      if (!this.isAllowed) return;
      const { allowed, accuracyMetres } = await this.decide();
      if (!allowed) return;
      const { value: sosPlace } = this.session.events.ownSosPlace;
      if (sosPlace) return this.tellForSos(sosPlace);
      const accuracy = accuracyMetres > 50 ? 'low' : 'medium';
      const { fix } = await readPosition({ accuracy });
      // It may take long, and whoever has left shows nobody where they are.
      if (fix && this.state.isWanted) this.sendLocation(fix);
    });
  }

  locationArrived(payload: unknown): void {
    const { state, stay } = this;
    const news = ReceiveUsersLocations.fromJson(payload);
    if (!news) return;
    const known = state.locations.findIndex(({ socketId }) => socketId === news.socketId);
    state.locations = known < 0 ? [...state.locations, news] : state.locations.with(known, news);
    stay.events.locations.next(state.locations);
  }

  private get isAllowed(): boolean {
    return AppPermissions.of(this.session.store).shareLocation;
  }

  /** An SOS carries the position even where nothing else may. */
  private tell(fix: PositionFix, { isPaced = true } = {}): void {
    if (!this.isAllowed) return;
    this.line.lastPosition = fix;
    void quietly(() => this.session.hooks.rememberMyPlace(fix));
    void this.send(fix, isPaced);
  }

  private async send({ latitude, longitude }: PositionFix, isPaced: boolean): Promise<void> {
    const { notices, guardrails, requests } = this.session;
    if (this.stay.alerts.isMyPlaceElsewhere) return;
    const { allowed, reason, intervalSeconds } = await this.decide();
    if (!allowed) return notices.emitGuardrailNotice(reason, t('ptt.locationRefused'));
    const pace = guardrails.locationDecision(intervalSeconds * 1000);
    if (isPaced && !pace.allowed) {
      return notices.emitGuardrailNotice(pace.reason, t('ptt.locationPaced'), { aboutConnection: true });
    }
    guardrails.recordLocationSent();
    const { roomName: room, displayName: name } = this.line;
    const location = { latitude, longitude, source: 'geolocation' };
    await requests.socketRequestWithTimeout('send-my-location', { room, name, location });
  }

  private async decide(): Promise<LocationTelemetryDecision> {
    const { store, guardrails, sos } = this.session;
    const status = await PlatformPermissions.status('location');
    const constrained = guardrails.quality === 'lowConnectivity';
    return locationDecision(store, status, { constrained, isForHelp: sos.isOn });
  }
}
