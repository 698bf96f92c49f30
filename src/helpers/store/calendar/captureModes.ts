/*
 * Reads, sets and deletes one capture mode for each pair of scope type and scope id in
 * `calendar_capture_preferences`. The two reads name an answer to fall back to, null or an empty
 * list, while the two changes answer with `success: true`. One scope is not derived from another
 * here, so a caller that wants an occurrence's mode or else its series' has to ask for each by its
 * own id.
 */
import type { StoreContext } from "#helpers/store/storeContext.ts";
import type {
	CalendarCaptureMode,
	CalendarCapturePreference,
	CalendarCaptureScope,
} from "#types/calendar.ts";

export type CaptureModesStore = ReturnType<typeof captureModesStore>;

/** What the user wants done when a meeting starts. A mark of a series covers occurrences that are not there yet. */
export const captureModesStore = (ctx: StoreContext) => ({
	getCaptureMode: ctx.attemptOr(
		"Error reading capture mode",
		"gcal",
		() => null,
		(scopeType: CalendarCaptureScope, scopeId: string) =>
			ctx
				.sql<{ mode: CalendarCaptureMode }>(
					"SELECT mode FROM calendar_capture_preferences WHERE scope_type = ? AND scope_id = ?",
				)
				.get(scopeType, scopeId)?.mode ?? null,
	),

	getAllCaptureModes: ctx.attemptOr(
		"Error listing capture modes",
		"gcal",
		() => [],
		() =>
			ctx
				.sql<Pick<CalendarCapturePreference, "scope_type" | "scope_id" | "mode">>(
					"SELECT scope_type, scope_id, mode FROM calendar_capture_preferences",
				)
				.all(),
	),

	setCaptureMode: ctx.attempt(
		"Error setting capture mode",
		"gcal",
		(scopeType: CalendarCaptureScope, scopeId: string, mode: CalendarCaptureMode) => {
			// Setting a scope twice leaves one row: the conflict on the pair turns the second
			// insert into an update.
			ctx
				.sql(
					`INSERT INTO calendar_capture_preferences (scope_type, scope_id, mode) VALUES (?, ?, ?)
					ON CONFLICT (scope_type, scope_id) DO UPDATE SET mode = excluded.mode, updated_at = datetime('now')`,
				)
				.run(scopeType, scopeId, mode);
			return { success: true as const };
		},
	),

	/** The occurrence follows its series again. That isn't the same as "silent". */
	clearCaptureMode: ctx.attempt(
		"Error clearing capture mode",
		"gcal",
		(scopeType: CalendarCaptureScope, scopeId: string) => {
			// A scope without a row is no error, as nothing is deleted then.
			ctx
				.sql("DELETE FROM calendar_capture_preferences WHERE scope_type = ? AND scope_id = ?")
				.run(scopeType, scopeId);
			return { success: true as const };
		},
	),
});
