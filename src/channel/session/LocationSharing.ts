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
    if (!this.session.sos.isOn) void this.tell(fix);
  }

  /** Somebody calls for help: that waits for no pace. False when the others don't hear of it, null when nobody knows. */
  tellForSos(fix: PositionFix): Promise<boolean | null> {
    return this.tell(fix, { isPaced: false });
  }

  /** For those who have just come, or may have missed it. Says nothing when something speaks against it. */
  async sharePositionIfEverythingAllows(): Promise<void> {
    await quietly(async () => {
      if (!this.isAllowed) return;
      const { allowed, accuracyMetres } = await this.decide();
      if (!allowed) return;
      const { sosPlace, events } = this.session;
      if (events.ownSosPlace.value) return sosPlace.tellAgain();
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
  private async tell(fix: PositionFix, { isPaced = true } = {}): Promise<boolean | null> {
    if (!this.isAllowed) return false;
    // Before the first wait: a call for help goes out in the same moment.
    this.line.lastPosition = fix;
    void quietly(() => this.session.hooks.rememberMyPlace(fix));
    return this.send(fix, isPaced);
  }

  private async send({ latitude, longitude }: PositionFix, isPaced: boolean): Promise<boolean | null> {
    const { notices, guardrails, requests } = this.session;
    if (this.stay.alerts.isMyPlaceElsewhere) return false;
    const { allowed, reason, intervalSeconds } = await this.decide();
    if (!allowed) {
      notices.emitGuardrailNotice(reason, t('ptt.locationRefused'));
      return false;
    }
    const pace = guardrails.locationDecision(intervalSeconds * 1000);
    if (isPaced && !pace.allowed) {
      notices.emitGuardrailNotice(pace.reason, t('ptt.locationPaced'), { aboutConnection: true });
      return false;
    }
    guardrails.recordLocationSent();
    const { roomName: room, displayName: name } = this.line;
    const location = { latitude, longitude, source: 'geolocation' };
    // On the way there, the service takes none yet.
    const isOnTheChannel = this.state.currentRoom !== null;
    const isTaken = await requests.isTaken('send-my-location', { room, name, location });
    return isOnTheChannel ? isTaken : null;
  }

  private async decide(): Promise<LocationTelemetryDecision> {
    const { store, guardrails, sos } = this.session;
    const status = await PlatformPermissions.status('location');
    const constrained = guardrails.quality === 'lowConnectivity';
    return locationDecision(store, status, { constrained, isForHelp: sos.isOn });
  }
}
