import { ArrowRight, Check, CircleAlert, Globe, TriangleAlert } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { bridge } from "#renderer/app/bridge.ts";
import { createExternalLinkHandler } from "#renderer/app/externalLinks.ts";
import { logger } from "#renderer/app/logger.ts";
import { Button } from "#renderer/ui/Button.tsx";
import { Icon, Mark } from "#renderer/ui/Icon.tsx";
import { Spinner } from "#renderer/ui/Marks.tsx";
import { Banner } from "#renderer/ui/Places.tsx";
import { inBackground } from "#utils/lib/inBackground.ts";
import { isHostedAuthConfigured, useAccountState } from "./accountState.ts";
import { signInWithSocialProvider } from "./authProvider.ts";
import { useAuth } from "./useAuth.ts";

/** Whoever comes back from the browser without having signed in can try again so soon. */
const RETURN_MS = 1000;

interface AuthenticationStepProps {
	/** Somebody is signed in. Said again whenever something about them changes. */
	onAuthComplete: () => void;
	/** Off where the screen around it says whose sign-in this is. */
	showBranding?: boolean;
}
/** The way in, through the user's browser. */
export function AuthenticationStep({ onAuthComplete, showBranding = true }: AuthenticationStepProps) {
	const { t } = useTranslation();
	const { isLoaded, isSignedIn, user } = useAuth();
	const report = useEffectEvent(onAuthComplete);
	useEffect(() => {
		if (isLoaded && isSignedIn && user?.email) report();
	}, [isLoaded, isSignedIn, user]);

	if (!isLoaded) {
		return (
			<div className="grid place-items-center p-8" role="status" aria-label={t("common.loading")}>
				<Spinner size="lg" className="text-primary" />
			</div>
		);
	}
	const isWelcomed = isHostedAuthConfigured && isSignedIn;
	return (
		<div className="grid justify-items-center gap-5 text-center">
			{(showBranding || isWelcomed) && <Mark size={56} />}
			{isWelcomed ? (
				<>
					<div className="grid justify-items-center gap-1">
						<h1 className="font-page text-2xl font-semibold text-balance">
							{user?.name
								? t("auth.signedIn.welcomeBackName", { name: user.name })
								: t("auth.signedIn.welcomeBack")}
						</h1>
						<p className="cluster text-success">
							<Icon of={Check} />
							{t("auth.signedIn.ready")}
						</p>
					</div>
					<Button look="primary" size="lg" className="w-full" onClick={onAuthComplete}>
						{t("auth.common.continue")}
						<Icon of={ArrowRight} size="sm" />
					</Button>
				</>
			) : (
				<>
					{showBranding && (
						<div>
							<h1 className="font-page text-2xl font-semibold text-balance">{t("auth.welcomeTitle")}</h1>
							<p className="muted">{t("auth.welcomeSubtitle")}</p>
						</div>
					)}
					{isHostedAuthConfigured ? (
						<SignIn />
					) : (
						<Banner icon={TriangleAlert} tone="warning">
							{t("auth.cloudNotConfigured")}
						</Banner>
					)}
				</>
			)}
		</div>
	);
}

function SignIn() {
	const { t } = useTranslation();
	const [isWaiting, setIsWaiting] = useState(false);
	const [problem, setProblem] = useState("");
	const hasFailed = useAccountState(({ hasSignInFailed }) => hasSignInFailed);
	const [canReturn, setCanReturn] = useState(true);
	useEffect(
		() =>
			inBackground(logger, "Looking for the way back from the browser", async () => {
				const isLink = !(await bridge.getOAuthRedirectUrl()).startsWith("http:");
				if (isLink) setCanReturn(await bridge.getOAuthProtocolRegistered());
			}),
		[],
	);
	useEffect(() => {
		if (!isWaiting) return;
		let timer: ReturnType<typeof setTimeout> | undefined;
		const comeBack = () => {
			clearTimeout(timer);
			timer = setTimeout(() => setIsWaiting(false), RETURN_MS);
		};
		addEventListener("focus", comeBack);
		return () => {
			removeEventListener("focus", comeBack);
			clearTimeout(timer);
		};
	}, [isWaiting]);
	const isBusy = isWaiting && !hasFailed;
	const failure = t("auth.errors.failedProviderSignIn", { provider: "Google" });
	const signIn = async () => {
		setIsWaiting(true);
		setProblem("");
		const { error } = await signInWithSocialProvider("google");
		if (!error) return; // it ends in the browser
		setProblem(error.message || failure);
		setIsWaiting(false);
	};
	const unavailable = canReturn ? undefined : t("auth.social.protocolUnavailable");
	return (
		<>
			<div className="grid w-full gap-2">
				<Button
					size="lg"
					className="w-full"
					icon={Globe}
					isBusy={isBusy}
					disabled={!canReturn}
					title={unavailable}
					onClick={() => void signIn()}
				>
					{t(isBusy ? "auth.social.completeInBrowser" : "auth.social.continueWithGoogle")}
				</Button>
				{unavailable && <p className="muted small text-balance">{unavailable}</p>}
			</div>
			{(problem || hasFailed) && (
				<Banner icon={CircleAlert} tone="danger">
					{problem || failure}
				</Banner>
			)}
			<LegalLine />
		</>
	);
}

/** Names what the makers of this build have published. */
function LegalLine() {
	const { t } = useTranslation();
	const { termsUrl, privacyUrl } = bridge.getBuildSettings();
	if (!termsUrl || !privacyUrl) return null;
	const link = (url: string, text: string) => (
		<a href={url} onClick={createExternalLinkHandler(url)}>
			{text}
		</a>
	);
	return (
		<p className="muted small text-balance">
			{t("auth.legal.prefix")} {link(termsUrl, t("auth.legal.terms"))} {t("auth.legal.and")}{" "}
			{link(privacyUrl, t("auth.legal.privacy"))}
			{t("auth.legal.suffix")}
		</p>
	);
}
