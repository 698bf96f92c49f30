/** Both long-lived windows load the page without a marker of their own; the panel says so in its address. */
export const windowKind: "controlPanel" | "other" =
	location.pathname.includes("control") || location.search.includes("panel=true") ? "controlPanel" : "other";
